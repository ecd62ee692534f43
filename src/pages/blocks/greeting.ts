import { longDateLabel, minutesNow, thisHour, todayKey } from '#foundation/dates.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { switchRow } from '#foundation/ui/setting-rows.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { isArranging } from '#pages/page-state.ts';
import { type BoardIdentity, boardHeader } from '#plan/lists/board-identity.ts';
import { pageBlurb } from '#plan/pages/page-labels.ts';
import { quietText } from './empty-block-text.ts';

/** The greeting for a time of day, in minutes after midnight. */
export function greeting(minutes: number): string {
  if (minutes < 5 * 60) return 'Still up';
  if (minutes < 12 * 60) return 'Good morning';
  return minutes < 18 * 60 ? 'Good afternoon' : 'Good evening';
}

/** The purpose of a goal or project, editable in place. */
function boardWhy({ store }: BlockContext, board: BoardIdentity): HTMLElement {
  return renameableLabel(board.why, 'dash-page-blurb', (text) =>
    store.setBoardWhy(board.kind, board.id, text),
  );
}

function headerLines(context: BlockContext): Child[] {
  const { store, block, host } = context;
  const { view = '', showBlurb } = block.config;
  if (view === 'dashboard') {
    const name = store.data.settings.displayName?.trim();
    const hello = greeting(minutesNow(thisHour()));
    return [
      makeDiv('dash-eyebrow', longDateLabel(todayKey())),
      buildElement('h1', { class: 'dash-greeting' }, name ? `${hello}, ${name}.` : `${hello}.`),
    ];
  }
  const page = host?.page;
  const board = page && page.view === view && boardHeader(store.data, page.view, page.query);
  if (board) {
    const hasWhy = board.kind !== 'list' && showBlurb !== false && board.why;
    return [board.pillar && makeDiv('dash-eyebrow', board.pillar), hasWhy && boardWhy(context, board)];
  }
  const blurb = showBlurb !== false && pageBlurb(String(view));
  return [blurb && makeDiv('dash-page-blurb', blurb)];
}

registerBlockKinds({
  header: {
    isBare: true,
    isPlain: true,
    title: () => '',
    settings({ block, write }) {
      const showsBlurb = block.config.showBlurb !== false;
      return {
        display: switchRow({
          label: 'Description',
          on: showsBlurb,
          title: 'The sentence under the page name.',
          flip: () => write({ showBlurb: !showsBlurb }),
        }),
      };
    },
    draw(context) {
      const lines = headerLines(context).filter(Boolean);
      if (lines.length > 0) return makeDiv('dash-page-head', lines);
      return isArranging()
        ? quietText('Nothing to say about this page yet. Its name is in the bar above.')
        : undefined;
    },
  },
});
