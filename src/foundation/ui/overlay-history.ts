/** Names, in a state of the browser's history, the overlay that made the entry. */
const overlayKey = '__orvaneOverlay';
/** Marks an entry from which the application has gone back by itself already. */
const steppedKey = '__orvaneStepped';

let count = 0;

type State = Record<string, unknown>;

function currentState(): State {
  return typeof history.state === 'object' && history.state !== null ? history.state : {};
}

/**
 * Makes the browser's Back button close an overlay that has just opened, in place of leaving the page. Gives what
 * the overlay calls when it closes by any other way.
 */
export function pushOverlayHistory(onBack: () => void): () => void {
  count += 1;
  const token = `overlay-${Date.now()}-${count}`;
  const isCurrent = () => currentState()[overlayKey] === token;
  const { [steppedKey]: _, ...stateBelow } = currentState();
  history.pushState({ ...stateBelow, [overlayKey]: token }, '');

  let isActive = true;
  const stop = () => {
    isActive = false;
    window.removeEventListener('popstate', onPop);
  };
  const onPop = () => {
    if (isCurrent()) return;
    stop();
    onBack();
  };
  window.addEventListener('popstate', onPop);

  return () => {
    if (!isActive) return;
    stop();
    if (!isCurrent()) return;
    const { [overlayKey]: _, ...state } = currentState();
    history.replaceState(state, '');
    const address = location.href;
    // Whatever closed the overlay may be on its way to another page, or open the next overlay.
    setTimeout(() => {
      const now = currentState();
      if (location.href !== address || overlayKey in now || now[steppedKey] || history.length < 2) return;
      history.replaceState({ ...now, [steppedKey]: true }, '');
      history.back();
    });
  };
}
