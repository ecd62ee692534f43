import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { memo, standingDiv } from '#foundation/ui/parts.ts';
import type { BlockContext, ConfigWriter } from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import { embedAddress } from '#plan/media/embed-addresses.ts';

/** The link that a block asks for while it has none. */
export interface AskedLink {
  readonly placeholder: string;
  /** Whether the block can show what the typed text leads to. */
  readonly fits: (text: string) => boolean;
  readonly refusal: string;
}

/** The text to store for a typed address: the web address it stands for, or the text itself if it is not one. */
export function storedAddress(typed: string): string {
  return embedAddress(typed) || typed.trim();
}

// The form and its text are kept through redraws of the page.
const linkForm = memo(
  (blockId) => blockId,
  (_blockId: string, asked: AskedLink, saveConfig: ConfigWriter): HTMLElement => {
    const fill = (form: HTMLElement) => {
      const field = textInput(asked.placeholder);
      field.ariaLabel = asked.placeholder;
      field.inputMode = 'url';
      const add = () => {
        if (!field.value.trim()) {
          field.focus();
        } else if (asked.fits(field.value)) {
          saveConfig({ url: storedAddress(field.value) });
        } else {
          showFieldError(field, asked.refusal);
        }
      };
      field.addEventListener('keydown', (event) => {
        if (event.key !== 'Enter' || event.isComposing) return;
        event.preventDefault();
        add();
      });
      form.append(makeDiv('embed-prompt-field', field), makeButton('mini-btn', add, 'Add'));
    };
    return standingDiv('embed-prompt', undefined, fill);
  },
);

/** The field for a link that a block shows until it has one. */
export function renderLinkPrompt({ block, saveConfig }: BlockContext, asked: AskedLink): HTMLElement {
  return saveConfig ? linkForm(block.id, asked, saveConfig) : quietText('Nothing here yet');
}
