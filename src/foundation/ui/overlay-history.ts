/** In the state of a history entry: the ids of the overlays that are open there. The last one has created the entry. */
const overlayKey = '__orvaneOverlay';
/** In the state of a history entry: the application has already gone back from it. */
const steppedKey = '__orvaneStepped';
/**
 * In the state of a history entry: the id of the closed overlay that created it. Set until the application has gone
 * back from there.
 */
const spentKey = '__orvaneSpent';

let count = 0;
// Going back takes the browser some time. An entry that is added meanwhile would be the one that it leaves.
let isSteppingBack = false;
/** The page that the person went to while the browser was going back. */
let nextHash: string | undefined;
/**
 * Ids of overlays that were closed while another overlay or a later page was above them. When the browser gets back to
 * their entries, these are skipped.
 */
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

/** Whether the current history entry belongs to an overlay that is no longer open. */
function isLeftBehind(): boolean {
  const { [spentKey]: spent } = currentState();
  return [openOverlays().at(-1), spent].some(
    (token) => typeof token === 'string' && closedBelow.delete(token),
  );
}

if (typeof window !== 'undefined') {
  // The browser would scroll the page that is being left. And what closes an overlay may scroll the page, which going
  // back must not undo.
  history.scrollRestoration = 'manual';

  // On the capture phase, so that it runs before listeners that open the next overlay once the browser has gone back.
  window.addEventListener(
    'popstate',
    (event) => {
      isSteppingBack = false;
      if (isLeftBehind()) {
        // The browser has to go back further, so other listeners must still wait.
        event.stopImmediatePropagation();
        stepBack();
        return;
      }
      const hash = nextHash;
      nextHash = undefined;
      if (hash !== undefined) moveToHash(hash);
    },
    true,
  );

  // A reload closes all overlays but keeps their history entries. Pressing Back there would seem to do nothing, so they
  // are skipped.
  const left = openOverlays();
  for (const token of left) closedBelow.add(token);
  if (left.length > 0) stepBack();
}

/**
 * Goes to another page of the application by its hash. If an overlay has led there, the page takes over the overlay's
 * history entry. Otherwise the person would have to press Back twice.
 */
export function moveToHash(route: string): void {
  const hash = `#${route.replace(/^#/, '')}`;
  if (isSteppingBack) nextHash = hash;
  else if (currentState()[spentKey]) {
    // Safari would leave another page the state of the overlay. On the same one, it is needed to go back.
    if (hash !== location.hash) history.replaceState(null, '');
    location.replace(hash);
  } else location.hash = hash;
}

/**
 * Makes the browser's Back button close an overlay that has just been opened, instead of leaving the page. The overlay
 * must call the returned function when it is closed in any other way.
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
    // The overlay that led here has closed, so its entry is reused.
    if (isSpent) history.replaceState(state, '');
    else history.pushState(state, '');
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
    // Wait, because the code that closed the overlay may go to another page or open the next overlay.
    setTimeout(() => {
      const now = currentState();
      if (location.href !== address) closedBelow.add(token);
      if (location.href !== address || !now[spentKey] || now[steppedKey] || history.length < 2) return;
      history.replaceState({ ...now, [steppedKey]: true }, '');
      stepBack();
    });
  };
}
