import './empty-board.css';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { boardPillars } from '#plan/goals/vision-board.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

const frames = [
  ['i:home', 35],
  ['i:map', 190],
  ['i:heart', 340],
] as const;

/** A few empty picture frames. */
function emptyFrames(): HTMLElement {
  return buildElement(
    'div',
    { class: 'vb-frames', 'aria-hidden': 'true' },
    frames.map(([glyph, hue]) =>
      buildElement(
        'span',
        { class: 'vb-frame', style: { '--tint': hueColor(hue) } },
        renderGlyph(glyph, hueColor(hue), 36),
      ),
    ),
  );
}

/** Shown instead of a board without columns. Its button opens the page with all pillars. */
export function renderNoColumns({ data }: PlanStore, { go }: Pick<ShellHooks, 'go'>): HTMLElement {
  const hasPillars = boardPillars(data).length > 0;
  return makeDiv(
    'vb-none',
    emptyFrames(),
    buildElement('h2', null, hasPillars ? 'No columns shown' : 'No visions yet'),
    buildElement(
      'p',
      null,
      hasPillars
        ? 'Every pillar is hidden here. Show some of them again in the settings of this page.'
        : 'Hang up pictures of the life you want, one part of it at a time: home, health, work. Each part is a pillar.',
    ),
    makeButton('mini-btn is-main', () => go('pillars'), hasPillars ? 'All pillars' : 'Add a pillar'),
  );
}

/** The introduction above a board without any visions. */
export function renderBoardStart(): HTMLElement {
  return buildElement(
    'p',
    { class: 'vb-start' },
    'What do you want each part of your life to look like? A photo, an icon or a few words will do.',
  );
}
