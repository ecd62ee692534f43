import { onTestFinished } from 'vitest';

/** The name by which a person knows a control: its label, or else its text. */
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

/** The buttons with a name, the frontmost one last. */
export function buttonsNamed(name: string, root: ParentNode = document): HTMLElement[] {
  return named(name, buttons, root);
}

/** The frontmost button with a name. */
export function button(name: string, root: ParentNode = document): HTMLElement {
  return frontmost(name, buttons, root);
}

/** The frontmost field or menu with a name. */
export function field<Kind extends HTMLElement = HTMLInputElement>(
  name: string,
  root: ParentNode = document,
): Kind {
  return frontmost(name, fields, root) as Kind;
}

/** Presses the frontmost button with a name. */
export function press(name: string, root: ParentNode = document): void {
  button(name, root).click();
}

/** Writes into the frontmost field with a name. The field has the focus afterwards. */
export function write(name: string, text: string, root: ParentNode = document): HTMLInputElement {
  const found = field(name, root);
  found.focus();
  found.value = text;
  found.dispatchEvent(new Event('input', { bubbles: true }));
  return found;
}

/** Picks the entry with a label in the frontmost menu with a name. */
export function choose(name: string, label: string, root: ParentNode = document): void {
  const menu = field<HTMLSelectElement>(name, root);
  const picked = [...menu.options].find(({ text }) => text === label);
  if (!picked) throw new Error(`“${name}” does not offer “${label}”.`);
  menu.value = picked.value;
  menu.dispatchEvent(new Event('change', { bubbles: true }));
}

/** Presses a key on the element that has the focus. */
export function pressKey(key: string, more: KeyboardEventInit = {}): void {
  const target = document.activeElement ?? document.body;
  target.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, composed: true, ...more }),
  );
}

/** The text of the toast on the page, without its button. */
export function toastText(): string | undefined {
  return document.querySelector('.toast .toast-text')?.textContent ?? undefined;
}

/** Holds all animations at their beginning, however slow the machine is, until the test has ended. */
export function holdAnimations(): void {
  const style = document.createElement('style');
  style.textContent = '* { animation-play-state: paused !important; }';
  document.head.append(style);
  onTestFinished(() => style.remove());
}
