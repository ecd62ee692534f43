/*
 * Draws a progress bar with its percentage and caption, and a slider if the value is set by hand.
 * The fraction comes from the plan's data; `show` then keeps figure and bar in step, both at first
 * and while the slider moves.
 */
import './progress.css';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { progressOfBlock } from '#plan/pages/progress.ts';
import { progressSettingsRows } from './progress-settings.ts';

// Keeps dates from being wrapped at their hyphens.
const withWholeDates = (text: string) => text.replace(/(?<=\d)-(?=\d)/g, '\u2011');

function renderProgressBlock({ store, block, pageLens, saveConfig }: BlockContext): HTMLElement {
  const { fraction, caption } = progressOfBlock(store.data, block.config, pageLens);
  const figure = makeSpan('dash-progress-value');
  const bar = progressBar(fraction);
  const show = (percent: number) => {
    figure.textContent = `${percent}%`;
    bar.style.setProperty('--done', String(percent / 100));
  };
  // Figure, bar and slider share the rounded value: a fraction of 0.456 reads 46% and sets
  // `--done` to 0.46.
  const percent = Math.round(fraction * 100);
  show(percent);
  // This is `false` for other sources, hence the checks in the handlers. Dragging only redraws
  // through `show`; letting go stores the value from 0 to 100, so a drag makes one change to the
  // config and not dozens.
  const slider =
    block.config.source === 'manual' &&
    buildElement('input', {
      class: 'dash-progress-slider',
      type: 'range',
      min: '0',
      max: '100',
      step: '1',
      value: String(percent),
      disabled: !saveConfig,
      'aria-label': 'Progress',
      onInput: () => slider && show(Number(slider.value)),
      onChange() {
        if (slider) saveConfig?.({ value: Number(slider.value) });
      },
    });
  return makeDiv(
    'dash-progress',
    makeDiv('dash-progress-top', figure, makeSpan('dash-progress-caption', withWholeDates(caption))),
    bar,
    slider,
  );
}

registerBlockKinds({
  progress: { draw: renderProgressBlock, followsBoard: true, settings: progressSettingsRows },
});
