/** What a person calls a control: its label, else what it says. */
function nameOf(element: Element): string {
  return (element.getAttribute('aria-label') ?? element.textContent ?? '').replace(/\s+/g, ' ').trim();
}

const buttons = 'button, [role="button"], a[href]';
const fields = 'input, textarea, select';

function named(name: string, kind: string, root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(kind)].filter((element) => nameOf(element) === name);
}

function frontmost(name: string, kind: string, root: ParentNode): HTMLElement {
  const found = named(name, kind, root).at(-1);
  if (!found) throw new Error(`There is nothing called “${name}”.`);
  return found;
}

/** The buttons of a name, the frontmost last. */
export function buttonsNamed(name: string, root: ParentNode = document): HTMLElement[] {
  return named(name, buttons, root);
}

/** The frontmost button of a name. */
export function button(name: string, root: ParentNode = document): HTMLElement {
  return frontmost(name, buttons, root);
}

/** The frontmost field or menu of a name. */
export function field<Kind extends HTMLElement = HTMLInputElement>(
  name: string,
  root: ParentNode = document,
): Kind {
  return frontmost(name, fields, root) as Kind;
}

/** Presses the frontmost button of a name. */
export function press(name: string, root: ParentNode = document): void {
  button(name, root).click();
}

/** Writes into the frontmost field of a name, which has the focus afterwards. */
export function write(name: string, text: string, root: ParentNode = document): HTMLInputElement {
  const found = field(name, root);
  found.focus();
  found.value = text;
  found.dispatchEvent(new Event('input', { bubbles: true }));
  return found;
}

/** Picks the entry of a label in the frontmost menu of a name. */
export function choose(name: string, label: string, root: ParentNode = document): void {
  const menu = field<HTMLSelectElement>(name, root);
  const picked = [...menu.options].find(({ text }) => text === label);
  if (!picked) throw new Error(`“${name}” does not offer “${label}”.`);
  menu.value = picked.value;
  menu.dispatchEvent(new Event('change', { bubbles: true }));
}

/** Presses a key where the focus is. */
export function pressKey(key: string, more: KeyboardEventInit = {}): void {
  const target = document.activeElement ?? document.body;
  target.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, composed: true, ...more }),
  );
}

/** What the toast on the page says, its button left out. */
export function toastText(): string | undefined {
  return document.querySelector('.toast .toast-text')?.textContent ?? undefined;
}
