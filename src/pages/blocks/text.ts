import { makeDiv } from '#foundation/ui/element.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { renderRichView } from '#notes/rich-view.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { textBlockBody, textBlockColours, textBlockSizes } from '#plan/pages/text-block.ts';
import { unsetPrompt } from './empty-block-text.ts';
import { renderEditableText, writtenBlock } from './text-editing.ts';

const aligns: readonly unknown[] = ['left', 'center', 'right'];

function plainText(config: BlockConfig): HTMLElement {
  const text = makeDiv('dash-text', textBlockBody(config));
  const { style } = text;
  const size = textBlockSizes.find(({ id }) => id === config.size);
  if (size) style.fontSize = `${size.pixels / 16}rem`;
  if (aligns.includes(config.align)) style.textAlign = String(config.align);
  if (config.bold) style.fontWeight = '700';
  if (config.italic) style.fontStyle = 'italic';
  if (config.underline) style.textDecoration = 'underline';
  style.color = textBlockColours.find(({ id }) => id === config.colour)?.onPage ?? '';
  return text;
}

/** The text of a block for reading. An empty one shows a prompt. */
function renderTextBlock({ config }: Block, open?: () => void): HTMLElement {
  if (typeof config.html === 'string' && config.html) {
    const view = renderRichView(config.html);
    if (view.textContent?.trim()) return view;
  } else if (textBlockBody(config)) {
    return plainText(config);
  }
  return unsetPrompt('Write something', open);
}

registerBlockKinds({
  text: {
    title: () => '',
    draw: ({ block, openSettings, configNow, saveConfig, keepConfig }) =>
      configNow && saveConfig && keepConfig
        ? renderEditableText(block, { configNow, saveConfig, keepConfig }, renderTextBlock)
        : renderTextBlock(block, openSettings),
    settings: (context) => ({
      content: settingsRow('Text', writtenBlock(context.block, context).editor, { wide: true }),
    }),
  },
});
