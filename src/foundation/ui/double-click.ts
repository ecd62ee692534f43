import { nameOf } from './focus-after-redraw.ts';
import { controls } from './pointer-press.ts';

// Some people double-click everything. The second click only reaches the control that had the first, and doesn't take
// back what that has switched, or the focus from a field that it has opened. A control that does something else on a
// double click is marked by `dataset: { double: '' }`.

// What the last two presses have clicked, if they weren't broken off.
let first: string | undefined;
let last: string | undefined;
/** The control on which the last press began. */
let pressed: Element | null = null;

/** How soon, in milliseconds, and how near, in pixels, a tap follows the one before it to be counted on. */
const nextTap = { ms: 400, px: 24 };
/** The click of the last press. A scroll, a swipe and a long press have none. */
let lastClick: MouseEvent | undefined;
/** The browsers of phones report each tap as a first click, so they are counted here. */
let taps = 0;

function countTaps({ pointerType, timeStamp, x, y }: PointerEvent): number {
  if (pointerType !== 'touch') return 0;
  const isNext =
    lastClick &&
    timeStamp - lastClick.timeStamp < nextTap.ms &&
    Math.hypot(x - lastClick.x, y - lastClick.y) < nextTap.px;
  return isNext ? taps + 1 : 1;
}

const writtenIn = ':is(input, select, textarea, [contenteditable="true"]):focus';

/** Identifies what an event is on, and what is switched there. It may have been drawn again since the first click. */
function identify(target: Element): string {
  const row = target.closest<HTMLElement>('[data-record]');
  // Rows are described as selected. What selects them there isn't a control of its own.
  const item = [row?.dataset.record, row?.dataset.subject, row?.ariaDescription].join('\n');
  const control = target.closest<HTMLElement>(controls);
  if (!control) {
    const opener = target.closest('.opens-whole')?.querySelector('[aria-pressed]');
    const place = target.closest('[role="dialog"], main');
    return [item, opener?.ariaPressed, place?.localName].join('\n');
  }
  // Its tooltip can say what the next click does.
  if (control.dataset.double !== undefined) return [item, control.textContent].join('\n');
  const box = control instanceof HTMLLabelElement ? control.control : control;
  const isOn = box instanceof HTMLInputElement && box.checked;
  const { ariaChecked, ariaExpanded, ariaPressed } = control;
  const field = document.querySelector<HTMLElement>(writtenIn);
  const states = [isOn, ariaChecked, ariaExpanded, ariaPressed, field && nameOf(field)];
  return [item, nameOf(control), ...states].join('\n');
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

const controlAt = ({ target }: Event) => (target instanceof Element ? target.closest(controls) : null);

const onPress = (event: PointerEvent) => {
  first = last;
  last = undefined;
  pressed = controlAt(event);
  taps = countTaps(event);
  lastClick = undefined;
};
window.addEventListener('pointerdown', onPress, true);

for (const type of ['mousedown', 'click', 'dblclick'] as const) {
  const onMouse = (event: MouseEvent) => {
    const { target } = event;
    if (!(target instanceof Element)) return;
    // Keys have no clicks to count.
    const clicks = event.detail && Math.max(event.detail, taps);
    if (clicks && type === 'click') lastClick = event;
    if (clicks === 2 && first !== undefined && identify(target) !== first) ignore(event);
    // If the pointer has slipped off the control, the browser reports a click on what is around it.
    else if (clicks === 1 && type === 'click' && controlAt(event) === pressed) last = identify(target);
  };
  window.addEventListener(type, onMouse, true);
}

/** Phones don't report a double tap as a double click either. */
const onTap = ({ target, detail, clientX, clientY }: MouseEvent) => {
  if (taps !== 2 || detail !== 1) return;
  const event = { bubbles: true, cancelable: true, detail: 2, clientX, clientY };
  target?.dispatchEvent(new MouseEvent('dblclick', event));
};
window.addEventListener('click', onTap);

/** An Enter key that is held presses a button only once. In a text it goes on, as elsewhere. */
const onKey = (event: KeyboardEvent) => {
  if (event.repeat && event.key === 'Enter' && event.target instanceof HTMLButtonElement) ignore(event);
};
window.addEventListener('keydown', onKey, true);
