import { isTouchScreen } from '#foundation/ui/screen-mode.ts';

const longestComposing = 300;

/** Calls `run` once, when the input method has finished composing text or has taken too long. */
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
 * Runs an action when Enter is pressed in a text field. Further presses are ignored until the action has ended. While
 * an input method is composing text, it gets the key itself, except on touch screens, where keyboards compose all the
 * time.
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
    // This runs at once, so that text typed right after Enter doesn't become part of this item.
    if (event.isComposing) afterComposing(field, run);
    else void run();
  });
}
