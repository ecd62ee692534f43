import './toasts.css';
import { buildElement, type Child, makeButton, makeSpan } from './element.ts';
import { giveFocusBack, noteOpener } from './focus.ts';
import { makeVoice } from './spoken.ts';
import type { ControlIdentity } from './standing-for.ts';
import { toastLifetime } from './timings.ts';

const shortestRest = 1_500;
/** The time that a toast has left is counted in such steps. */
const stepMs = 250;

/**
 * Takes a toast away after a while. The time stands still while someone points at it or has the focus in it, and while
 * the page does: nobody can press anything then.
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
  // The focus has moved on only by the next task.
  toast.addEventListener('focusout', () => setTimeout(resume));
  run();
}

/** What follows when a toast goes without an answer. */
const unanswered = new WeakMap<Element, () => void>();

/** Takes the toast that stands over the page away, unanswered. */
export function removeToasts(): void {
  for (const open of document.querySelectorAll('.toast')) {
    open.remove();
    unanswered.get(open)?.();
  }
}

const lookAgainMs = 1_000;

/** Shows something by itself once no toast stands over the page: it would cover what that still offers to take back. */
export function afterToasts(show: () => void): void {
  if (document.querySelector('.toast')) setTimeout(() => afterToasts(show), lookAgainMs);
  else show();
}

/** Shows something anew once the toast is gone that is about to take its place. */
export function afterNextToast(show: () => void): void {
  setTimeout(() => afterToasts(show));
}

const sayOfToast = makeVoice();
const wordsOf = ({ textContent }: Element): string => textContent.replace(/\.$/, '');

function showToast(className: string, ms: number, ...children: Child[]): HTMLElement {
  removeToasts();
  const toast = buildElement(
    'div',
    { class: `toast ${className}`.trim(), role: 'region', 'aria-label': 'Message' },
    children.map((child) => (child instanceof Node ? child : makeSpan('toast-text', child))),
  );
  document.body.append(toast);
  const parts = [...toast.querySelectorAll('.toast-text, button')];
  sayOfToast(() => toast.isConnected && parts.map(wordsOf).join('. '));
  if (ms !== Number.POSITIVE_INFINITY) autoDismissToast(toast, () => unanswered.get(toast)?.(), ms);
  return toast;
}

/**
 * Shows a toast with things to do about what it says; without an end it stays until one of them is done. `onUnanswered`
 * is called when it goes without that, by itself or for another one. Gives what takes it away.
 */
export function choicesToast(
  text: string,
  choices: readonly { label: string; run: () => void }[],
  ms = toastLifetime,
  onUnanswered?: () => void,
): () => void {
  // Where somebody who came here by key was before.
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
  if (onUnanswered) unanswered.set(toast, onUnanswered);
  return () => toast.remove();
}

/** Shows a toast with one thing to do about what it says. */
export function actionToast(text: string, label: string, action: () => void): void {
  choicesToast(text, [{ label, run: action }]);
}

/** Who remembers the steps that were done, and takes one back: it then tells what that was. */
export interface StepKeeper<Step> {
  readonly lastUndo: Step | undefined;
  undoThis(step: Step | undefined): string | undefined;
}

/**
 * Shows a toast that can take back what was just done: the newest step as the toast appears, whatever follows it.
 * Only for what opened a step of its own, or it takes back something older.
 */
export function undoToast<Step>(steps: StepKeeper<Step>, text: string, after?: () => void): void {
  const step = steps.lastUndo;
  actionToast(text, 'Undo', () => {
    if (steps.undoThis(step) !== undefined) after?.();
  });
}

/** Shows a short word in passing. */
export function showLightToast(text: string, ms = 2_400, className = ''): void {
  showToast(`toast-light ${className}`.trim(), ms, text);
}

/** Shows a plain message for a little longer. */
export function showPlainToast(text: string, ms = 4_000): void {
  showToast('', ms, text);
}
