import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { kept, standingDiv } from '#foundation/ui/parts.ts';
import type { BlockContext, ConfigWriter } from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/quiet.ts';
import { embedAddress } from '#plan/media/embed-addresses.ts';

/** What a kind of block asks for while it has no address. */
export interface AskedLink {
  readonly placeholder: string;
  /** Whether a text leads to something that it can show. */
  readonly fits: (text: string) => boolean;
  readonly refusal: string;
}

/** What is stored for a typed address: the one that is meant, or else the text as it is. */
export function storedAddress(typed: string): string {
  return embedAddress(typed) || typed.trim();
}

// Redraws of the page leave it alone, with what is typed in it.
const linkForm = kept(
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

/** The field that a block shows in place of its frame until there is an address. */
export function renderLinkPrompt({ block, saveConfig }: BlockContext, asked: AskedLink): HTMLElement {
  return saveConfig ? linkForm(block.id, asked, saveConfig) : quietText('Nothing here yet');
}
