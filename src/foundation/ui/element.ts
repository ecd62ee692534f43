/** What can be put into an element: nodes, text, nothing (null, undefined or `false`), and nested lists of these. */
export type Child = Node | string | number | false | null | undefined | readonly Child[];

type StyleValue = string | number | null | undefined;

// Handlers are written like `onKeyDown`. The event name is the rest in lower case.
type EventNames = { [K in keyof HTMLElementEventMap as `on${Capitalize<K>}`]: HTMLElementEventMap[K] } & {
  onKeyDown: KeyboardEvent;
  onPointerDown: PointerEvent;
  onPointerEnter: PointerEvent;
  onPointerLeave: PointerEvent;
  onMouseDown: MouseEvent;
  onMouseMove: MouseEvent;
  onTouchStart: TouchEvent;
  onContextMenu: MouseEvent;
  onDblClick: MouseEvent;
  onDragStart: DragEvent;
};

type Handlers = { [K in keyof EventNames]?: ((event: EventNames[K]) => void) | false | null | undefined };

type AnyElement = HTMLElementTagNameMap[keyof HTMLElementTagNameMap];
// The fields of a form are properties of it, by whatever name they have.
type PropertyName<Of> = Of extends HTMLFormElement ? never : keyof Of & string;

/** Attributes whose property has another name, or none. */
type AttributeName = 'noValidate' | `aria-${string}` | `data-${string}`;

/**
 * The class, style, data and handlers of an element, and any property or attribute by name. Entries that are `false`,
 * null or undefined are skipped, so they can't switch anything off.
 */
export type Attributes = Handlers & {
  class?: string | false | null | undefined;
  /** Inserted as markup without any check. Only for constants and the output of the markup cleaner. */
  html?: string | false | null | undefined;
  style?: string | Record<string, StyleValue> | false | null | undefined;
  dataset?: Record<string, StyleValue> | false | null | undefined;
} & {
  [Name in Exclude<PropertyName<AnyElement>, keyof Handlers | 'style' | 'dataset'> | AttributeName]?: unknown;
};

function applyStyle(element: HTMLElement, style: unknown): void {
  if (typeof style !== 'object' || style === null) {
    element.setAttribute('style', String(style));
    return;
  }
  for (const [name, value] of Object.entries(style)) {
    if (value === null || value === undefined) continue;
    if (name.startsWith('--')) element.style.setProperty(name, String(value));
    else Reflect.set(element.style, name, String(value));
  }
}

function applyDataset(element: HTMLElement, data: object): void {
  for (const [name, value] of Object.entries(data)) {
    if (value !== null && value !== undefined) element.dataset[name] = String(value);
  }
}

function setProperty(element: HTMLElement, name: string, value: unknown): boolean {
  try {
    return Reflect.set(element, name, value);
  } catch {
    return false;
  }
}

/** How a value is set on an element: as a property, as a boolean property, or as an attribute. */
type Way = 'property' | 'switch' | 'attribute';

// Cached by tag and name, because looking at the element each time is slower.
const ways = new Map<string, Map<string, Way>>();

function wayOf(element: HTMLElement, name: string): Way {
  const { localName } = element;
  const known = ways.get(localName) ?? new Map<string, Way>();
  ways.set(localName, known);
  let way = known.get(name);
  if (!way) {
    const isProperty = !name.includes('-') && name in element;
    way = !isProperty ? 'attribute' : typeof Reflect.get(element, name) === 'boolean' ? 'switch' : 'property';
    known.set(name, way);
  }
  return way;
}

/** Whether a value can be set as a property. Otherwise it becomes an attribute. */
function takesValue(element: HTMLElement, name: string, value: unknown): boolean {
  if (typeof value === 'object') return false;
  const way = wayOf(element, name);
  // A boolean property would take the text "false" as true.
  return way === 'property' || (way === 'switch' && typeof value !== 'string');
}

function applyAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (value === null || value === undefined || value === false) return;
  if (name === 'class') element.className = String(value);
  else if (name === 'html') element.innerHTML = String(value);
  else if (name === 'style') applyStyle(element, value);
  else if (name === 'dataset' && typeof value === 'object') applyDataset(element, value);
  else if (name.startsWith('on') && typeof value === 'function') {
    element.addEventListener(name.slice(2).toLowerCase(), value as EventListener);
  } else if (!takesValue(element, name, value) || !setProperty(element, name, value)) {
    // Some properties are read-only, but their attribute can be set.
    element.setAttribute(name, String(value));
  }
}

/** Creates an element with attributes and children. */
export function buildElement<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes?: Attributes | null,
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  // Safari focuses buttons and links only if they have this: when they are pressed, and with the Tab key.
  if (tag === 'button' || tag === 'input' || (tag === 'a' && attributes?.href)) element.tabIndex = 0;
  for (const [name, value] of Object.entries(attributes ?? {})) applyAttribute(element, name, value);
  appendChildren(element, children);
  return element;
}

/**
 * Appends children. Lists are flattened, null, undefined and `false` are skipped, and everything else but nodes becomes
 * text.
 */
export function appendChildren(element: Node, children: readonly Child[]): void {
  for (const child of children) {
    if (child === null || child === undefined || child === false) continue;
    if (child instanceof Node) element.appendChild(child);
    else if (typeof child === 'object') appendChildren(element, child);
    else element.appendChild(document.createTextNode(String(child)));
  }
}

export function clearChildren(element: Node): void {
  // A focused field is blurred first, because browsers differ in what they do when it is removed. Its blur handler may
  // save, move or remove something, and that must be done before the rest is removed.
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused !== element && element.contains(focused)) focused.blur();
  while (element.firstChild) element.removeChild(element.firstChild);
}

/** Replaces all children. */
export function setChildren(element: Node, ...children: Child[]): void {
  clearChildren(element);
  appendChildren(element, children);
}

/** Creates a div with a class (none if it is empty) and children. */
export function makeDiv(className: string, ...children: Child[]): HTMLDivElement {
  return buildElement('div', { class: className || null }, ...children);
}

/**
 * Creates a div for controls that belong together. Screen readers read out `name`, for people who can't see what is
 * around it.
 */
export function makeGroup(className: string, name: string, ...children: Child[]): HTMLDivElement {
  return buildElement('div', { class: className || null, role: 'group', 'aria-label': name }, ...children);
}

/** Creates a span with a class (none if it is empty) and children. */
export function makeSpan(className: string, ...children: Child[]): HTMLSpanElement {
  return buildElement('span', { class: className || null }, ...children);
}

/**
 * Creates a span for a purely visual sign. Screen readers skip it, and it isn't part of its surroundings' accessible
 * name.
 */
export function makeSign(className: string, sign: string): HTMLSpanElement {
  return buildElement('span', { class: className || null, 'aria-hidden': 'true' }, sign);
}

/** Creates a button that doesn't submit forms. */
export function makeButton(
  className: string,
  onClick?: ((event: MouseEvent) => void) | null,
  ...children: Child[]
): HTMLButtonElement {
  return buildElement('button', { class: className || null, type: 'button', onClick }, ...children);
}

/** Turns a button into a slim "+". Its label becomes its accessible name and its tooltip. */
export function makeSlimAdd(button: HTMLButtonElement, label: string): HTMLButtonElement {
  setChildren(button, '+');
  button.classList.add('add-slim');
  button.removeAttribute('title');
  button.setAttribute('aria-label', label);
  button.dataset.tip = label;
  return button;
}

/** Creates a slim "+" button. */
export function slimAddButton(
  onClick: (event: MouseEvent) => void,
  label: string,
  className = '',
): HTMLButtonElement {
  return makeSlimAdd(makeButton(className, onClick), label);
}
