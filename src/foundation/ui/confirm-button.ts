import './controls.css';
import { buildElement, makeButton, makeSpan, setChildren } from './element.ts';
import { armedConfirms, confirmArmWindow } from './timings.ts';

const blockedNoticeTime = 4_500;

/** Options of a button that asks for confirmation before a destructive action. */
export interface ConfirmOptions {
  label: string;
  /** The text of the second button, which runs the action. */
  confirm: string;
  onConfirm: () => void;
  title?: string;
  /** The accessible name, if the label is only a symbol. */
  name?: string;
  className?: string;
  /** Returns a message if the action can't run now. */
  guard?: () => string | null | undefined;
  /**
   * Identifies the button across redraws. By default this is its text, so buttons in the rows of a list need a key with
   * the id of their record. Otherwise pressing one would arm them all.
   */
  key?: string;
}

/** Creates a two-step button. If it is redrawn within a minute after the first press, it stays armed. */
export function confirmButton(options: ConfirmOptions): HTMLSpanElement {
  const { label, confirm, onConfirm, title = '', name, className = 'confirm-arm', guard } = options;
  const key = options.key ?? [label, confirm, title].join('|');
  const host = makeSpan('confirm-host');
  let armedAt: number | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const stopListening = () => {
    clearTimeout(timer);
    document.removeEventListener('click', onOutside, true);
    document.removeEventListener('keydown', onOutside, true);
  };

  const onOutside = (event: Event) => {
    // A redraw has removed this button. The new one has its own listeners.
    if (!host.isConnected) {
      stopListening();
    } else if (event instanceof KeyboardEvent) {
      if (event.key !== 'Escape') return;
      // Escape only disarms the button, and doesn't also close the window around it.
      event.stopPropagation();
      disarm();
    } else if (!event.composedPath().includes(host)) {
      disarm();
    }
  };

  const showFirst = () => {
    const hadFocus = host.contains(document.activeElement);
    const first = buildElement(
      'button',
      { class: className, type: 'button', title, 'aria-label': name, onClick: () => arm() },
      label,
    );
    setChildren(host, first);
    // After a while, the person may have scrolled on.
    if (hadFocus) first.focus({ preventScroll: true });
  };

  const disarm = () => {
    stopListening();
    // A newer button with the same key may have been armed since.
    if (armedConfirms.get(key) === armedAt) armedConfirms.delete(key);
    armedAt = undefined;
    host.classList.remove('is-armed');
    showFirst();
  };

  const arm = (since?: number) => {
    const reason = guard?.();
    if (reason) {
      armedConfirms.delete(key);
      setChildren(host, buildElement('span', { class: 'confirm-blocked', role: 'status' }, reason));
      setTimeout(showFirst, blockedNoticeTime);
      return;
    }
    const hadFocus = host.contains(document.activeElement);
    const width = Math.ceil(host.firstElementChild?.getBoundingClientRect().width ?? 0);
    const goOn = () => {
      disarm();
      onConfirm();
    };
    const go = makeButton('confirm-go', goOn, confirm);
    go.style.minWidth = `${width}px`;
    const keep = makeButton('confirm-no', disarm, 'Keep');
    setChildren(host, go, keep);
    host.classList.add('is-armed');
    // Focus goes to the harmless button, because a held Enter key keeps pressing.
    if (hadFocus) keep.focus();

    armedAt = since ?? Date.now();
    armedConfirms.set(key, armedAt);
    timer = setTimeout(disarm, Math.max(1_000, armedAt + confirmArmWindow - Date.now()));
    // Listening starts with the next task, so that the press that armed the button doesn't disarm it.
    setTimeout(() => {
      if (armedAt === undefined) return;
      // A press elsewhere must have reached what it is for, which this button may move by changing its size.
      document.addEventListener('click', onOutside, true);
      document.addEventListener('keydown', onOutside, true);
    });
  };

  showFirst();
  const since = armedConfirms.get(key);
  if (since !== undefined && Date.now() - since < confirmArmWindow) arm(since);
  else armedConfirms.delete(key);
  return host;
}
