import './pop-out.css';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { giveFocusBack, holdTab, noteOpener } from '#foundation/ui/focus.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { keepFilled } from '#foundation/ui/parts.ts';
import { onPressBeside } from '#foundation/ui/pointer-press.ts';
import { blockDisplayName } from '#pages/engine/block-title.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { playTheme } from './play-colours.ts';
import { playScene } from './play-scenes.ts';
import { playStates } from './play-states.ts';

/** Windows that can be open above the scene. While one is, it gets the keys. */
const inFront = '.tw-scrim, .sw-scrim, .key-sheet-back, .floating';

let closeOpened: (() => void) | undefined;

/** Closes the enlarged scene, if there is one. */
export function closePlayPopOut(): void {
  closeOpened?.();
}

onLeavePage(closePlayPopOut);

/** Opens an enlarged scene of a play block over the page. */
export function openPlayPopOut(store: PlanStore, block: Block): void {
  closePlayPopOut();
  const render = playScene(block.kind);
  if (!render) return;

  const stateKey = `${block.id}:pop`;
  const opener = noteOpener();
  const dialog = buildElement('div', {
    class: 'play-pop',
    role: 'dialog',
    'aria-modal': 'true',
    'aria-label': blockDisplayName(block),
    tabIndex: -1,
  });
  const scrim = makeDiv('play-pop-scrim', dialog);

  const draw = () => {
    const scene = render(store, block, { stateKey, popped: true });
    const bar = scene.querySelector('.play-bar');
    const actions = bar?.querySelector('.play-acts') ?? makeDiv('play-acts');
    actions.append(makeButton(`play-btn is-${playTheme(block)}`, close, 'Close'));
    bar?.append(actions);
    setChildren(dialog, scene);
  };
  const listening = new AbortController();
  const close = () => {
    if (!scrim.isConnected) return;
    closeOpened = undefined;
    listening.abort();
    scrim.remove();
    playStates.delete(stateKey);
    releaseBack();
    giveFocusBack(opener);
  };

  onPressBeside(scrim, close);
  dialog.addEventListener('keydown', (event) => holdTab(dialog, event));
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented || document.querySelector(inFront)) return;
      event.preventDefault();
      close();
    },
    { signal: listening.signal },
  );

  keepFilled(dialog, draw);
  document.body.append(scrim);
  closeOpened = close;
  const releaseBack = pushOverlayHistory(close);
  requestAnimationFrame(() => scrim.classList.add('in'));
  dialog.focus({ preventScroll: true });
}
