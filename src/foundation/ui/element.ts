/** What may stand inside an element: nodes, text, nothing, and lists of these to any depth. */
export type Child = Node | string | number | false | null | undefined | readonly Child[];

type StyleValue = string | number | null | undefined;

// Handlers are written as `onKeyDown`; the event is found by the name in lower case.
type EventNames = { [K in keyof HTMLElementEventMap as `on${Capitalize<K>}`]: HTMLElementEventMap[K] } & {
  onKeyDown: KeyboardEvent;
  onKeyUp: KeyboardEvent;
  onPointerDown: PointerEvent;
  onPointerMove: PointerEvent;
  onPointerUp: PointerEvent;
  onPointerCancel: PointerEvent;
  onPointerEnter: PointerEvent;
  onPointerLeave: PointerEvent;
  onMouseDown: MouseEvent;
  onMouseEnter: MouseEvent;
  onMouseLeave: MouseEvent;
  onContextMenu: MouseEvent;
  onDblClick: MouseEvent;
  onDragStart: DragEvent;
  onDragEnter: DragEvent;
  onDragOver: DragEvent;
  onDragLeave: DragEvent;
  onDragEnd: DragEvent;
  onFocusIn: FocusEvent;
  onFocusOut: FocusEvent;
  onBeforeInput: InputEvent;
};

type Handlers = { [K in keyof EventNames]?: ((event: EventNames[K]) => void) | false | null | undefined };

/**
 * What an element is made with: its class, style, data, handlers, and any property or attribute by name.
 * An entry that is `false`, null or undefined is passed over, so nothing can be switched off here.
 */
export type Attributes = Handlers & {
  class?: string | false | null | undefined;
  /** Markup put in as it stands: constants and the output of the markup cleaner only. */
  html?: string | false | null | undefined;
  style?: string | Record<string, StyleValue> | false | null | undefined;
  dataset?: Record<string, StyleValue> | false | null | undefined;
  [name: string]: unknown;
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

/** How a value is given to the elements of a tag under a name: as a property, as one that is on or off, or as an attribute. */
type Way = 'property' | 'switch' | 'attribute';

// Asking an element costs more than remembering what another one of its tag has answered.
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

/** Whether a value can be given to the property of that name; the attribute takes the others. */
function takesValue(element: HTMLElement, name: string, value: unknown): boolean {
  if (typeof value === 'object') return false;
  const way = wayOf(element, name);
  // The text "false" would count as true.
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
    // Some properties can only be read; their attribute can still be set.
    element.setAttribute(name, String(value));
  }
}

/** Makes an element with its attributes and children. */
export function buildElement<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes?: Attributes | null,
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes ?? {})) applyAttribute(element, name, value);
  appendChildren(element, children);
  return element;
}

/** Adds children at the end: lists are flattened, nothing and `false` are passed over, the rest is text. */
export function appendChildren(element: Node, children: readonly Child[]): void {
  for (const child of children) {
    if (child === null || child === undefined || child === false) continue;
    if (child instanceof Node) element.appendChild(child);
    else if (typeof child === 'object') appendChildren(element, child);
    else element.appendChild(document.createTextNode(String(child)));
  }
}

/** Empties an element. */
export function clearChildren(element: Node): void {
  // A focused field leaves first, in every browser alike: what its blur handler saves, moves or takes out
  // is then settled before the rest goes.
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused !== element && element.contains(focused)) focused.blur();
  while (element.firstChild) element.removeChild(element.firstChild);
}

/** Puts new children in place of the old ones. */
export function setChildren(element: Node, ...children: Child[]): void {
  clearChildren(element);
  appendChildren(element, children);
}

/** Makes a div with a class (none for an empty text) and children. */
export function makeDiv(className: string, ...children: Child[]): HTMLDivElement {
  return buildElement('div', { class: className || null }, ...children);
}

/** Makes a div of controls that belong together, and says what they are about to whoever can’t see what stands beside them. */
export function makeGroup(className: string, name: string, ...children: Child[]): HTMLDivElement {
  return buildElement('div', { class: className || null, role: 'group', 'aria-label': name }, ...children);
}

/** Makes a span with a class (none for an empty text) and children. */
export function makeSpan(className: string, ...children: Child[]): HTMLSpanElement {
  return buildElement('span', { class: className || null }, ...children);
}

/** Makes a span for a sign that only eyes need: it is no part of the name of what it stands in. */
export function makeSign(className: string, sign: string): HTMLSpanElement {
  return buildElement('span', { class: className || null, 'aria-hidden': 'true' }, sign);
}

/** Makes a button that never submits a form. */
export function makeButton(
  className: string,
  onClick?: ((event: MouseEvent) => void) | null,
  ...children: Child[]
): HTMLButtonElement {
  return buildElement('button', { class: className || null, type: 'button', onClick }, ...children);
}

/** Turns a button into the slim "+", its label told by name and tip only. */
export function makeSlimAdd(button: HTMLButtonElement, label: string): HTMLButtonElement {
  setChildren(button, '+');
  button.classList.add('add-slim');
  button.removeAttribute('title');
  button.setAttribute('aria-label', label);
  button.dataset.tip = label;
  return button;
}

/** Makes a slim "+" button. */
export function slimAddButton(
  onClick: (event: MouseEvent) => void,
  label: string,
  className = '',
): HTMLButtonElement {
  return makeSlimAdd(makeButton(className, onClick), label);
}
