import './blocks.css';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';

/** A line of subdued text that a block shows instead of content. */
export function quietText(text: string): HTMLElement {
  return makeDiv('dash-quiet', text);
}

/** The text of a block that isn't set up yet. If `open` is given, pressing it starts the setup. */
export function unsetPrompt(text: string, open?: () => void): HTMLElement {
  if (!open) return quietText(text);
  const button = makeButton('dash-unset', open, text);
  button.title = 'Block Settings';
  return button;
}
