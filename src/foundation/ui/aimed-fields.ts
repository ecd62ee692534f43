import { nameOf } from './focus-after-redraw.ts';
import { rowMark } from './held-rows.ts';
import { controls } from './pointer-press.ts';

/*
 * In a form, a choice can add or remove fields, and everything below moves. Whoever goes down the form has already aimed
 * at the next control by then. So for a moment, a press is for the control that the person saw in its place.
 */

/** What people fill in. */
const forms = '[role="dialog"], [role="form"]';
/**
 * Rows that can be ticked one after the other have their own rule. And what is turned like a page, marked by `dataset: {
 * turns: '' }`, shows other things in the same places.
 */
const others = `[${rowMark}], [role="grid"], [data-turns]`;
/** What stays when a form is redrawn. */
const surroundings = '[role="dialog"], main';

/** For how long nobody can have aimed at what is there now, after the person could see that fields have moved. */
const reactionMs = 350;
/** For how long the hand may still aim at the former places. Until then, it is for what it hits more in the middle. */
const onTheWayMs = 800;

interface SeenControl {
  readonly control: HTMLElement;
  readonly around: Element | null;
  readonly box: DOMRect;
  /** Whether it wasn't covered or scrolled away. */
  readonly wasInSight: boolean;
}

/** Where all controls were just before a change, and since when the person can see what has changed. */
interface Picture {
  readonly seen: readonly SeenControl[];
  outdatedAt: number;
}

/** The pictures that presses can still follow, the oldest first. */
let pictures: Picture[] = [];
/** What the current press is for, if that is no longer in its place. */
let meant: { control: HTMLElement; picture: Picture } | undefined;

function followFromNow(picture: Picture): void {
  picture.outdatedAt = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      picture.outdatedAt = performance.now();
    }),
  );
}

function keepPicture(): void {
  const seen = [...document.querySelectorAll(forms)].flatMap((form) => {
    const around = form.closest(surroundings);
    return [...form.querySelectorAll<HTMLElement>(controls)].flatMap((control) => {
      if (control.closest(others)) return [];
      const box = control.getBoundingClientRect();
      const top = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
      return { control, around, box, wasInSight: control.contains(top) };
    });
  });
  if (seen.length === 0) return;
  const picture = { seen, outdatedAt: 0 };
  pictures.push(picture);
  followFromNow(picture);
}

/** What a control is called, together with its field. This stays the same when it is redrawn. */
function fullNameOf(control: HTMLElement): string {
  return `${control.closest<HTMLElement>('[data-record]')?.dataset.record}\n${nameOf(control)}`;
}

/** The control itself, or the one that has replaced it. */
function controlNow({ control, around }: SeenControl, { seen }: Picture): HTMLElement | undefined {
  if (control.isConnected || !around) return control;
  const name = fullNameOf(control);
  const namesakes = seen.filter((each) => each.around === around && fullNameOf(each.control) === name);
  const at = namesakes.findIndex((each) => each.control === control);
  return [...around.querySelectorAll<HTMLElement>(controls)].filter((each) => fullNameOf(each) === name)[at];
}

/** How far a press is from the middle of a control, compared to its height. People aim at the middle. */
function missBy(y: number, { top, height }: DOMRect): number {
  return Math.abs(y - top - height / 2) / height;
}

/**
 * Whether a choice has given way to another one of its group, because something else was chosen. That is easily
 * overlooked, as the button itself stays in its place.
 */
function hasNewWords(control: HTMLElement, there: HTMLElement): boolean {
  const groupOf = (each: HTMLElement) => nameOf(each).split('\n', 1)[0];
  return (
    control.ariaPressed !== null &&
    control.ariaHasPopup === null &&
    control.textContent !== there.textContent &&
    groupOf(control) !== '' &&
    groupOf(control) === groupOf(there)
  );
}

function onPointerDown({ target, clientX: x, clientY: y, timeStamp }: PointerEvent): void {
  meant = undefined;
  pictures = pictures.filter(({ outdatedAt }) => timeStamp <= outdatedAt + onTheWayMs);
  const [picture] = pictures;
  const wasAt = ({ box: { left, right, top, bottom }, wasInSight }: SeenControl) =>
    wasInSight && x >= left && x < right && y >= top && y < bottom;
  const former = picture?.seen.findLast(wasAt);
  if (!picture || !former || !(target instanceof Element)) return;
  // What has opened over the form since then is meant itself. But the form may have become smaller.
  if (target.closest(surroundings) !== former.around && !target.contains(former.around)) return;
  const there = target.closest<HTMLElement>(controls);
  const canBeAimed = there && timeStamp > picture.outdatedAt + reactionMs;
  const control = controlNow(former, picture);
  if (!control) {
    // Although it is gone, it still does what its words said.
    if (there && !canBeAimed && hasNewWords(former.control, there))
      meant = { control: former.control, picture };
    return;
  }
  if (control.contains(target)) return;
  const { left, top } = control.getBoundingClientRect();
  if (Math.hypot(left - former.box.left, top - former.box.top) < 1) return;
  if (canBeAimed && missBy(y, there.getBoundingClientRect()) <= missBy(y, former.box)) return;
  meant = { control, picture };
}

/** Presses a control as the browser would. */
function press(control: HTMLElement): void {
  if (control.matches('select, textarea, [contenteditable="true"], input')) control.focus();
  control.click();
  if (control instanceof HTMLSelectElement) control.showPicker?.();
}

function onClick(event: MouseEvent): void {
  // A click with detail 0 comes from a key or from code.
  if (event.detail === 0) return;
  keepPicture();
  if (!meant) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const { control, picture } = meant;
  meant = undefined;
  // The person hasn't noticed yet that anything has moved, so that also holds for the next press.
  followFromNow(picture);
  press(control);
}

window.addEventListener('pointerdown', onPointerDown, { capture: true, passive: true });
// Otherwise, what is there now would get the focus.
window.addEventListener('mousedown', (event) => meant && event.preventDefault(), true);
window.addEventListener('click', onClick, true);
window.addEventListener('change', keepPicture, { capture: true, passive: true });
// Whoever scrolls, writes or goes to another page looks at what comes.
for (const type of ['wheel', 'pointercancel', 'hashchange', 'input'] as const) {
  window.addEventListener(type, () => (pictures = []), { capture: true, passive: true });
}
