import './toasts.css';
import { buildElement, type Child, makeButton, makeSpan } from './element.ts';
import { giveFocusBack, noteOpener } from './focus.ts';
import type { ControlIdentity } from './focus-after-redraw.ts';
import { effect } from './parts.ts';
import { afterPointerUp } from './pointer-press.ts';
import { makeVoice } from './screen-reader.ts';
import { toastLifetime } from './timings.ts';

const shortestRest = 1_500;
/** The remaining time of a toast is counted in steps of this length. So it doesn't run out while the page is frozen. */
const stepMs = 250;

/**
 * Removes a toast after some time. The time stops while the pointer or the focus is in it, and while the page is
 * frozen, because nobody can press anything then.
 */
export function autoDismissToast(toast: HTMLElement, done?: () => void, ms = toastLifetime): void {
  let left = ms;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isPointedAt = false;

  const run = () => {
    const step = Math.min(stepMs, left);
    timer = setTimeout(() => {
      timer = undefined;
      left -= step;
      if (!toast.isConnected) return;
      if (left > 0) {
        run();
        return;
      }
      toast.remove();
      done?.();
    }, step);
  };
  const pause = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    left = Math.max(shortestRest, left);
  };
  const resume = () => {
    if (timer !== undefined || !toast.isConnected) return;
    if (!isPointedAt && !toast.contains(document.activeElement)) run();
  };

  toast.addEventListener('pointerenter', () => {
    isPointedAt = true;
    pause();
  });
  toast.addEventListener('pointerleave', () => {
    isPointedAt = false;
    resume();
  });
  toast.addEventListener('focusin', pause);
  // The focus only arrives at its new element after this event.
  toast.addEventListener('focusout', () => setTimeout(resume));
  run();
}

/** What to call when a toast disappears without an answer. */
const unanswered = new WeakMap<Element, () => void>();

/** Calls `run` if a toast that was made elsewhere is removed for another one, without an answer. */
export function whenReplaced(toast: HTMLElement, run: () => void): void {
  unanswered.set(toast, run);
}

/** Removes the current toast. It counts as unanswered. */
export function removeToasts(): void {
  for (const open of document.querySelectorAll('.toast')) {
    open.remove();
    unanswered.get(open)?.();
  }
}

const lookAgainMs = 1_000;

/** Shows something after the current toast is gone, because it would cover the toast with its Undo button. */
export function afterToasts(show: () => void): void {
  if (document.querySelector('.toast')) setTimeout(() => afterToasts(show), lookAgainMs);
  else show();
}

/** Shows something again after the next toast is gone. For something that this toast is about to replace. */
export function afterNextToast(show: () => void): void {
  setTimeout(() => afterToasts(show));
}

const sayOfToast = makeVoice();
const wordsOf = ({ textContent }: Element): string => textContent.replace(/\.$/, '');

/** Where a toast can be: in its own place, below the heading of a page, and above the bar at the bottom of a phone. */
const places = [
  { top: '', bottom: '' },
  { top: 'calc(50px + var(--vvt, 0px) + var(--safe-top))', bottom: 'auto' },
  { top: 'auto', bottom: 'calc(76px + var(--kb, 0px) + var(--safe-bottom))' },
];

/** Puts the toast where it can be seen, and doesn't cover the menu, picker or field in use. */
function placeToast(): void {
  const toast = document.querySelector<HTMLElement>('.toast');
  if (!toast) return;
  const used = document.activeElement?.closest('.floating, input, textarea')?.getBoundingClientRect();
  const isFree = (place: (typeof places)[number]) => {
    Object.assign(toast.style, place);
    const { left, right, top, bottom } = toast.getBoundingClientRect();
    if (top < 0) return false;
    return !used || used.top > bottom || used.bottom < top || used.left > right || used.right < left;
  };
  if (!places.some(isFree)) Object.assign(toast.style, places[0]);
}

if (typeof document !== 'undefined') {
  // The toast doesn't move under a pressed pointer.
  const placeSoon = () => setTimeout(() => afterPointerUp(placeToast));
  // The browser scrolls to a field after it has the focus, and a sheet that slides in is in its place only at the end.
  for (const type of ['focusin', 'animationend']) document.addEventListener(type, placeSoon);
  // A phone's keyboard opens or closes.
  window.visualViewport?.addEventListener('resize', placeSoon);
}

function showToast(className: string, ms: number, ...children: Child[]): HTMLElement {
  removeToasts();
  const toast = buildElement(
    'div',
    {
      class: `toast ${className}`.trim(),
      role: 'region',
      'aria-label': 'Message',
      dataset: { aboveWindows: '' },
    },
    children.map((child) => (child instanceof Node ? child : makeSpan('toast-text', child))),
  );
  document.body.append(toast);
  placeToast();
  const parts = [...toast.querySelectorAll('.toast-text, button')];
  sayOfToast(() => toast.isConnected && parts.map(wordsOf).join('. '));
  if (ms !== Number.POSITIVE_INFINITY) autoDismissToast(toast, () => unanswered.get(toast)?.(), ms);
  return toast;
}

function showChoices(
  text: string,
  choices: readonly { label: string; run: () => void }[],
  ms = toastLifetime,
): HTMLElement {
  // The control that had the focus before somebody moved into the toast by keyboard.
  let left: ControlIdentity | undefined;
  const buttons = choices.map(({ label, run }) =>
    makeButton(
      'toast-act',
      ({ detail }) => {
        toast.remove();
        run();
        if (detail === 0) giveFocusBack(left);
      },
      label,
    ),
  );
  const toast = showToast(
    choices.length > 1 ? 'toast-choices' : '',
    ms,
    text,
    makeSpan('toast-acts', ...buttons),
  );
  toast.addEventListener('focusin', ({ relatedTarget }) => {
    if (relatedTarget instanceof Element && !toast.contains(relatedTarget)) left = noteOpener(relatedTarget);
  });
  return toast;
}

/**
 * Shows a toast with buttons. With an infinite `ms` it stays until one of them is pressed. `onUnanswered` is called if
 * it disappears without that, either by itself or because another toast replaces it. Returns the function that removes
 * it.
 */
export function choicesToast(
  text: string,
  choices: readonly { label: string; run: () => void }[],
  ms?: number,
  onUnanswered?: () => void,
): () => void {
  const toast = showChoices(text, choices, ms);
  if (onUnanswered) unanswered.set(toast, onUnanswered);
  return () => toast.remove();
}

/**
 * Shows a toast with one button. It goes when the button has nothing left to do, for example because what it opens was
 * deleted. `isUseful` is asked again whenever something changes that it has read.
 */
export function actionToast(text: string, label: string, action: () => void, isUseful?: () => boolean): void {
  const toast = showChoices(text, [{ label, run: action }]);
  if (!isUseful) return;
  effect(toast, () => {
    if (!isUseful()) toast.remove();
  });
}

/** Keeps the steps that can be undone. `undoThis` undoes one and returns its description. */
export interface StepKeeper<Step> {
  readonly lastUndo: Step | undefined;
  undoThis(step: Step | undefined): string | undefined;
}

/**
 * Shows a toast that can undo what was just done. It undoes the newest step at this moment, even if others follow. Only
 * call this after an action that has opened its own step, otherwise the toast would undo an older one.
 */
export function undoToast<Step>(steps: StepKeeper<Step>, text: string, after?: () => void): void {
  const step = steps.lastUndo;
  actionToast(text, 'Undo', () => {
    if (steps.undoThis(step) !== undefined) after?.();
  });
}

/** Makes a change, and offers to undo it. If there was nothing to change any more, there is no toast. */
export function changeWithUndo<Step>(
  steps: StepKeeper<Step> & { newestUndo(): Step | undefined },
  text: string,
  change: () => unknown,
): void {
  // Unlike `lastUndo`, this leaves out a step that has changed nothing.
  const before = steps.newestUndo();
  change();
  if (steps.newestUndo() !== before) undoToast(steps, text);
}

/** Shows a small, short-lived message. */
export function showLightToast(text: string, ms = 2_400, className = ''): void {
  showToast(`toast-light ${className}`.trim(), ms, text);
}

/** Shows a plain message for slightly longer. */
export function showPlainToast(text: string, ms = 4_000): void {
  showToast('', ms, text);
}
