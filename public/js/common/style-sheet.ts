/** Resolves once the page has the sheet, with the element that holds it. */
export function loadStyleSheet(href: string): Promise<HTMLLinkElement> {
  return new Promise((resolve, reject) => {
    const link = document.createElement("link");
    link.rel = "stylesheet";
    link.href = href;
    link.onload = () => resolve(link);
    link.onerror = () => reject(new Error(`Style sheet ${href} could not be loaded`));
    document.head.append(link);
  });
}
