import { nameOf } from './focus-after-redraw.ts';
import { controls } from './pointer-press.ts';
import { countWindows } from './windows.ts';

// Some people double-click everything. The second click only counts if it reaches the same control as the first, in the
// same state, and if the first has opened no window and no field to write in. Otherwise it would press what has come there,
// or take back what the first one has done. So it is with an Enter key that is held. A control that does something else on a
// double click is marked by `dataset: { double: '' }`.

/** What the first click was on, and the key that is held. */
const first = { mouse: '', key: '' };

/** Describes what an event is on. The same control may have been drawn again since the first click. */
function describe({ target }: Event): string {
  if (!(target instanceof Element)) return '';
  const { record, subject } = target.closest<HTMLElement>('[data-record]')?.dataset ?? {};
  const control = target.closest<HTMLElement>(controls);
  if (!control) return [record, subject, target.closest('[role="dialog"], main')?.localName].join('\n');
  const name = [record, subject, nameOf(control)].join('\n');
  if (control.dataset.double !== undefined) return name;
  const { ariaChecked, ariaExpanded, ariaPressed } = control;
  const box = control instanceof HTMLLabelElement ? control.control : control;
  const isOn = box instanceof HTMLInputElement && box.checked;
  const field = document.querySelector<HTMLElement>(':is(input, textarea, [contenteditable="true"]):focus');
  const opened = [countWindows(), field && nameOf(field)];
  return [name, ariaChecked, ariaExpanded, ariaPressed, isOn, ...opened].join('\n');
}

function keepOnFirst(event: Event, by: keyof typeof first, isFirst: boolean, isAgain: boolean): void {
  if (isFirst) first[by] = describe(event);
  if (!isAgain || describe(event) === first[by]) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

for (const type of ['mousedown', 'click', 'dblclick'] as const) {
  const onMouse = (event: MouseEvent) =>
    keepOnFirst(event, 'mouse', type === 'click' && event.detail === 1, event.detail > 1);
  window.addEventListener(type, onMouse, true);
}
const onKey = (event: KeyboardEvent) =>
  keepOnFirst(event, 'key', !event.repeat, event.repeat && event.key === 'Enter');
window.addEventListener('keydown', onKey, true);
