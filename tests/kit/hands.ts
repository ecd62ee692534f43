import { vi } from 'vitest';

// What a person finds on the screen, and what their hands do there. Unlike the functions that press and write by a
// name, these do it in the steps of a browser: the pointer goes down, the field is left, the pointer goes up.

/** The word that is written. It is left out of the names of controls, so that these are the same afterwards. */
const written = 'zebra';

const fields = ['textarea', '[contenteditable="true"]', 'input:not([type])']
  .concat(['text', 'search', 'number', 'url'].map((type) => `input[type="${type}"]`))
  .join();
const controls = 'button, [role="button"], select, input[type="checkbox"], input[type="radio"]';
const outOfReach = ':disabled, [readonly], [hidden], :is([inert], [hidden]) *';

/** The window in front, or else the page. */
function front(): ParentNode {
  return (
    [...document.querySelectorAll('body > .over-page')].at(-1) ?? document.querySelector('main') ?? document
  );
}

function nameOf(element: HTMLElement): string {
  const text = element instanceof HTMLSelectElement ? '' : element.textContent;
  const name = element.ariaLabel || text || element.title || element.getAttribute('placeholder') || '';
  return name.replaceAll(written, '').replace(/\s+/g, ' ').trim();
}

/** Of several with the same name, the first one: the others do the same for something else. */
function inFront(kind: string): Map<string, HTMLElement> {
  const found = new Map<string, HTMLElement>();
  for (const element of front().querySelectorAll<HTMLElement>(kind)) {
    const name = nameOf(element);
    if (!found.has(name) && !element.matches(outOfReach)) found.set(name, element);
  }
  return found;
}

/** The fields in front by their names. */
export const fieldsInFront = (): Map<string, HTMLElement> => inFront(fields);

/** The controls in front by their names. */
export const controlsInFront = (): Map<string, HTMLElement> => inFront(controls);

/** Lets everything happen that waits for its turn, or for some time, with timers that are simulated. */
export async function pause(ms = 10): Promise<void> {
  const settle = async () => {
    for (let turn = 0; turn < 20; turn++) await Promise.resolve();
  };
  await settle();
  vi.advanceTimersByTime(ms);
  await settle();
}

/** Writes a word, or a digit, at the end of a field. The field keeps the focus. */
export async function writeIn(field: HTMLElement): Promise<void> {
  field.focus();
  const isNumber = field instanceof HTMLInputElement && field.type === 'number';
  if (field.isContentEditable) {
    getSelection()?.selectAllChildren(field);
    getSelection()?.collapseToEnd();
  } else if (!isNumber) {
    const { value } = field as HTMLInputElement;
    (field as HTMLInputElement).setSelectionRange(value.length, value.length);
  }
  // Browsers take this for typing, so they also report the change when the field is left.
  document.execCommand('insertText', false, isNumber ? '7' : written);
  await pause();
}

/** Leaves the field that has the focus. */
export async function leaveWritten(): Promise<void> {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  await pause();
}

/** Presses a control as a pointer does. In a menu, the next entry is chosen. */
export async function pressIn(control: HTMLElement): Promise<void> {
  const tell = (type: string, Kind = MouseEvent) =>
    control.dispatchEvent(new Kind(type, { bubbles: true, cancelable: true, detail: 1 }));
  const release = () => {
    tell('pointerup', PointerEvent);
    tell('mouseup');
    if (control instanceof HTMLSelectElement) {
      control.selectedIndex = (control.selectedIndex + 1) % control.length;
      control.dispatchEvent(new Event('change', { bubbles: true }));
    } else control.click();
  };
  tell('pointerdown', PointerEvent);
  if (tell('mousedown')) control.focus({ preventScroll: true });
  await pause();
  // As one event: browsers draw nothing between the release and the click.
  addEventListener('release', release, { once: true });
  dispatchEvent(new Event('release'));
  await pause();
}
