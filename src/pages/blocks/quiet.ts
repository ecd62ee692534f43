import './blocks.css';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';

/** What a block says in place of its contents, in one quiet line. */
export function quietText(text: string): HTMLElement {
  return makeDiv('dash-quiet', text);
}

/** What a block says that is not set up yet; pressing it leads on where something can be done about it. */
export function unsetPrompt(text: string, open?: () => void): HTMLElement {
  if (!open) return quietText(text);
  const button = makeButton('dash-unset', open, text);
  button.title = 'Block Settings';
  return button;
}
