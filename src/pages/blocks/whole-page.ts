import { makeDiv } from '#foundation/ui/element.ts';
import { configNote, selectRow } from '#foundation/ui/setting-rows.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { spanOf } from '#plan/pages/column-widths.ts';
import { locateBlock } from '#plan/pages/layout-model.ts';
import { quietText } from './empty-block-text.ts';

const heights = [
  { id: '0', label: 'Auto' },
  { id: '320', label: 'Small' },
  { id: '520', label: 'Medium' },
  { id: '800', label: 'Large' },
] as const;

registerBlockKinds({
  view: {
    isBare: true,
    isPlain: true,
    title: ({ config }, { host }) =>
      host?.embeddable().find(({ id }) => id === (config.view ?? 'today'))?.label ?? 'Whole page',
    settings({ layout, block, host, write }) {
      const { view = 'today', height = 520 } = block.config;
      const place = locateBlock(layout, block.id);
      const spans = place?.row.columns.map(spanOf) ?? [];
      const share = place ? spanOf(place.column) / spans.reduce((sum, span) => sum + span, 0) : 1;
      return {
        content: [
          selectRow('Page', String(view), host?.embeddable() ?? [], (page) => write({ view: page })),
          share < 0.3 && configNote('This column is narrow; the view scrolls sideways inside it.'),
        ],
        display: selectRow('Height', String(height), heights, (pixels) => write({ height: Number(pixels) })),
      };
    },
    draw({ block, host }) {
      if (!host) return quietText('This view cannot be drawn here.');
      const { view = 'today', height = 520 } = block.config;
      // The page of the person's own views shows the first one. If that view contained this block, drawing it would
      // never end.
      const page = view === 'views' ? undefined : host.render(String(view));
      if (!page) return quietText('That page can’t go in a column.');
      const box = makeDiv('dash-embedded', page);
      if (Number(height) > 0) box.style.maxHeight = `${Number(height)}px`;
      return box;
    },
  },
});
