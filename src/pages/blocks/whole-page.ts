import { makeDiv } from '#foundation/ui/element.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { quietText } from './quiet.ts';

registerBlockKinds({
  view: {
    isBare: true,
    isPlain: true,
    title: ({ config }, { host }) =>
      host?.embeddable().find(({ id }) => id === (config.view ?? 'today'))?.label ?? 'Whole page',
    draw({ block, host }) {
      if (!host) return quietText('This view cannot be drawn here.');
      const { view = 'today', height = 520 } = block.config;
      // The page of own views shows the first of them: one that held it would draw itself without end.
      const page = view === 'views' ? undefined : host.render(String(view));
      if (!page) return quietText('That page can’t go in a column.');
      const box = makeDiv('dash-embedded', page);
      if (Number(height) > 0) box.style.maxHeight = `${Number(height)}px`;
      return box;
    },
  },
});
