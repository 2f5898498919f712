// Many people click everything twice, and some hold a key for long. What is switched on and off by the same press would be back
// where it was, and a question that came under the pointer would be answered before anybody has read it.

let pressed: string | undefined;
let isKeyHeld = false;

/** They count only on a button that is still as it was before the first one, such as those that skip. */
export function ignoreSecondPresses(): void {
  for (const change of ["keydown", "keyup"] as const) {
    document.addEventListener(
      change,
      ({ key, repeat }) => {
        // Other keys press a button only when they are let go.
        isKeyHeld = repeat && key === "Enter";
      },
      true,
    );
  }
  document.addEventListener(
    "click",
    (press) => {
      const button = (press.target as Element).closest("button")?.outerHTML;
      const isFirst = press.detail === 1 || (press.detail === 0 && !isKeyHeld);
      if (isFirst) pressed = button;
      else if (!button || button !== pressed) {
        press.preventDefault();
        press.stopPropagation();
      }
    },
    true,
  );
}
