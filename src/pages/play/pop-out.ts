import './pop-out.css';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { closeWindows, openWindow } from '#foundation/ui/windows.ts';
import { blockDisplayName } from '#pages/engine/block-title.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { playTheme } from './play-colours.ts';
import { playScene } from './play-scenes.ts';
import { playStates } from './play-states.ts';

const kind = 'play-pop';

/** Closes the enlarged scene, if there is one. */
export function closePlayPopOut(): void {
  closeWindows((open) => open.kind === kind);
}

/** Opens an enlarged scene of a play block over the page. */
export function openPlayPopOut(store: PlanStore, block: Block): void {
  const render = playScene(block.kind);
  if (!render) return;
  closePlayPopOut();
  const stateKey = `${block.id}:pop`;
  const dialog = buildElement('div', {
    class: 'play-pop',
    role: 'dialog',
    'aria-modal': 'true',
    'aria-label': blockDisplayName(block),
    tabIndex: -1,
  });
  const backdrop = makeDiv('play-pop-scrim', dialog);
  const { close } = openWindow({
    box: dialog,
    backdrop,
    kind,
    onClose: () => playStates.delete(stateKey),
  });
  effect(dialog, () => {
    const scene = render(store, block, { stateKey, popped: true });
    const bar = scene.querySelector('.play-bar');
    const actions = bar?.querySelector('.play-acts') ?? makeDiv('play-acts');
    actions.append(makeButton(`play-btn is-${playTheme(block)}`, close, 'Close'));
    bar?.append(actions);
    setChildren(dialog, scene);
  });
  requestAnimationFrame(() => backdrop.classList.add('in'));
}
