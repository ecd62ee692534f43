import './controls.css';
import { buildElement, makeButton, makeSpan, setChildren } from './element.ts';
import { armedConfirms, confirmArmWindow } from './timings.ts';

const blockedNoticeTime = 4_500;

/** A button that asks once more before it does something that hurts. */
export interface ConfirmOptions {
  label: string;
  /** The text of the second button, which does it. */
  confirm: string;
  onConfirm: () => void;
  title?: string;
  /** What the button is called where its label is but a sign. */
  name?: string;
  className?: string;
  /** Gives a message when the action may not run now. */
  guard?: () => string | null | undefined;
  /**
   * Tells this button from others across redraws. Buttons in the rows of a list have the same words:
   * give each a key with its record's id, or arming one arms them all.
   */
  key?: string;
}

/** Makes a two-step button. A redraw within a minute brings an armed one back armed. */
export function confirmButton(options: ConfirmOptions): HTMLSpanElement {
  const { label, confirm, onConfirm, title = '', name, className = 'confirm-arm', guard } = options;
  const key = options.key ?? [label, confirm, title].join('|');
  const host = makeSpan('confirm-host');
  let armedAt: number | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const stopListening = () => {
    clearTimeout(timer);
    document.removeEventListener('pointerdown', onOutside, true);
    document.removeEventListener('keydown', onOutside, true);
  };

  const onOutside = (event: Event) => {
    // A redraw took this host away; the one that replaced it listens for itself.
    if (!host.isConnected) {
      stopListening();
    } else if (event instanceof KeyboardEvent) {
      if (event.key !== 'Escape') return;
      // One press of the key takes back one thing: the window around the button stays open.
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
    if (hadFocus) first.focus();
  };

  const disarm = () => {
    stopListening();
    // A newer host may have armed the same key again since.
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
    // The second click of a double click on the first button lands on one of these.
    const onPress =
      (act: () => void) =>
      ({ detail }: MouseEvent) => {
        if (detail < 2) act();
      };
    const goOn = () => {
      disarm();
      onConfirm();
    };
    const go = makeButton('confirm-go', onPress(goOn), confirm);
    go.style.minWidth = `${width}px`;
    const keep = makeButton('confirm-no', onPress(disarm), 'Keep');
    setChildren(host, go, keep);
    host.classList.add('is-armed');
    // On the harmless one: a held Enter key presses again and again.
    if (hadFocus) keep.focus();

    armedAt = since ?? Date.now();
    armedConfirms.set(key, armedAt);
    timer = setTimeout(disarm, Math.max(1_000, armedAt + confirmArmWindow - Date.now()));
    // From the next task on, so that the press that armed it does not disarm it.
    setTimeout(() => {
      if (armedAt === undefined) return;
      document.addEventListener('pointerdown', onOutside, true);
      document.addEventListener('keydown', onOutside, true);
    });
  };

  showFirst();
  const since = armedConfirms.get(key);
  if (since !== undefined && Date.now() - since < confirmArmWindow) arm(since);
  else armedConfirms.delete(key);
  return host;
}
