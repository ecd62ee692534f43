import { isTouchScreen } from '#foundation/ui/screen-mode.ts';

const longestComposing = 300;

/** Calls back once, when the composing in a field has ended or has gone on for too long. */
function afterComposing(field: HTMLElement, run: () => void): void {
  const finish = () => {
    clearTimeout(timer);
    field.removeEventListener('compositionend', finish);
    run();
  };
  const timer = setTimeout(finish, longestComposing);
  field.addEventListener('compositionend', finish);
}

/**
 * Lets the Enter key in a text field do something. While that is going on, further presses do nothing. An input
 * method keeps the key to itself, except on touch screens, where it composes all the time.
 */
export function bindEnterAction(
  field: HTMLElement,
  action: () => unknown,
  isMeant: (event: KeyboardEvent) => boolean = () => true,
): void {
  let isRunning = false;
  const run = async () => {
    try {
      await action();
    } finally {
      isRunning = false;
    }
  };
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !isMeant(event)) return;
    if (event.isComposing && !isTouchScreen()) return;
    event.preventDefault();
    if (isRunning) return;
    isRunning = true;
    // At once: what is typed next, however soon, is no part of this text any more.
    if (event.isComposing) afterComposing(field, run);
    else void run();
  });
}
