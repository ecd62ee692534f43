/** Lists, in a state of the browser's history, the overlays that are open there: the one that made the entry last. */
const overlayKey = '__orvaneOverlay';
/** Marks an entry from which the application has gone back by itself already. */
const steppedKey = '__orvaneStepped';
/** Names, in the entry of an overlay that has closed, that overlay, until the application has gone back from there. */
const spentKey = '__orvaneSpent';

let count = 0;
// The browser takes a while to go back; an entry made meanwhile would be the one that it leaves.
let isSteppingBack = false;
/** Where the person has gone meanwhile. */
let nextHash: string | undefined;
/** Overlays that closed while another or a later page lay over them: the way back from that leads past their entries. */
const closedBelow = new Set<string>();

type State = Record<string, unknown>;

function currentState(): State {
  return typeof history.state === 'object' && history.state !== null ? history.state : {};
}

function openOverlays(): string[] {
  const open = currentState()[overlayKey];
  return Array.isArray(open) ? open : [];
}

function stepBack(): void {
  isSteppingBack = true;
  history.back();
}

/** Whether the entry that the browser has come to belongs to an overlay that is no longer there. */
function isLeftBehind(): boolean {
  const { [spentKey]: spent } = currentState();
  return [openOverlays().at(-1), spent].some(
    (token) => typeof token === 'string' && closedBelow.delete(token),
  );
}

if (typeof window !== 'undefined') {
  // Before anybody who may open the next overlay as soon as the browser has gone back.
  window.addEventListener(
    'popstate',
    (event) => {
      isSteppingBack = false;
      if (isLeftBehind()) {
        // The way is not yet free for whoever waits for it.
        event.stopImmediatePropagation();
        stepBack();
        return;
      }
      history.scrollRestoration = 'auto';
      const hash = nextHash;
      nextHash = undefined;
      if (hash !== undefined) moveToHash(hash);
    },
    true,
  );

  // A reload takes the overlays away and leaves their entries, from which Back would seem to do nothing.
  const left = openOverlays();
  for (const token of left) closedBelow.add(token);
  if (left.length > 0) stepBack();
}

/**
 * Moves to another page of the application, given by its hash. Where an overlay has led there, the page takes the
 * place of the overlay's entry: Back would otherwise have to be pressed twice.
 */
export function moveToHash(route: string): void {
  const hash = `#${route.replace(/^#/, '')}`;
  if (isSteppingBack) nextHash = hash;
  else if (currentState()[spentKey]) location.replace(hash);
  else location.hash = hash;
}

/**
 * Makes the browser's Back button close an overlay that has just opened, in place of leaving the page. Gives what
 * the overlay calls when it closes by any other way.
 */
export function pushOverlayHistory(onBack: () => void): () => void {
  count += 1;
  const token = `overlay-${Date.now()}-${count}`;
  let isActive = true;

  const onPop = () => {
    if (openOverlays().includes(token)) return;
    stop();
    onBack();
  };
  const push = () => {
    const { [steppedKey]: _, [spentKey]: isSpent, ...stateBelow } = currentState();
    const state = { ...stateBelow, [overlayKey]: [...openOverlays(), token] };
    // What led here has closed: its entry serves this one.
    if (isSpent) history.replaceState(state, '');
    else {
      // What closes the overlay may have scrolled on; going back is not to undo that.
      history.scrollRestoration = 'manual';
      history.pushState(state, '');
      history.scrollRestoration = 'auto';
    }
    window.addEventListener('popstate', onPop);
  };
  const stop = () => {
    isActive = false;
    window.removeEventListener('popstate', push);
    window.removeEventListener('popstate', onPop);
  };
  if (isSteppingBack) window.addEventListener('popstate', push, { once: true });
  else push();

  return () => {
    if (!isActive) return;
    stop();
    const open = openOverlays();
    if (open.at(-1) !== token || currentState()[spentKey]) {
      closedBelow.add(token);
      return;
    }
    history.replaceState({ ...currentState(), [overlayKey]: open.slice(0, -1), [spentKey]: token }, '');
    const address = location.href;
    // Whatever closed the overlay may be on its way to another page, or open the next overlay.
    setTimeout(() => {
      const now = currentState();
      if (location.href !== address) closedBelow.add(token);
      if (location.href !== address || !now[spentKey] || now[steppedKey] || history.length < 2) return;
      history.replaceState({ ...now, [steppedKey]: true }, '');
      stepBack();
    });
  };
}
