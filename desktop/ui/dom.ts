// The only way the panel's scripts create elements. Texts are set as text: a driver's name can never become markup.

export interface ElementProperties {
  className?: string;
  text?: unknown;
  type?: string;
  value?: unknown;
  title?: unknown;
  checked?: boolean | null;
  draggable?: boolean | null;
  dataset?: Record<string, unknown>;
  attributes?: Record<string, unknown>;
}
type Child = Node | string | number | boolean | null | undefined;

export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: ElementProperties = {},
  children: Child | readonly Child[] = [],
): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag);
  const { className, text, type, value, title, checked, draggable, dataset, attributes } = properties;
  // The tag decides which of these an element has; on the others they are harmless extras.
  const fields = made as unknown as HTMLInputElement;
  if (className) made.className = className;
  if (isGiven(text)) made.textContent = String(text);
  if (type) fields.type = type;
  if (isGiven(value)) fields.value = String(value);
  if (isGiven(title)) made.title = String(title);
  if (isGiven(checked)) fields.checked = Boolean(checked);
  if (isGiven(draggable)) made.draggable = Boolean(draggable);
  for (const [name, entry] of Object.entries(dataset ?? {})) made.dataset[name] = String(entry);
  for (const [name, entry] of Object.entries(attributes ?? {})) made.setAttribute(name, String(entry));
  for (const child of Array.isArray(children) ? (children as readonly Child[]) : [children as Child]) {
    if (isGiven(child)) made.append(child instanceof Node ? child : String(child));
  }
  return made;
}

export function clear<Container extends Element | null | undefined>(container: Container): Container {
  container?.replaceChildren();
  return container;
}

function isGiven<Value>(value: Value): value is NonNullable<Value> {
  return value !== undefined && value !== null;
}

export const UiDom = Object.freeze({ clear, element });
