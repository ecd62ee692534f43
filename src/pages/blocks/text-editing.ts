import { makeDiv, setChildren } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/floating.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { setSelectionOffsets } from '#notes/editor/caret.ts';
import { flushRichSave } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { onEditorLeft } from '#notes/editor/written-text.ts';
import type { BlockActions } from '#pages/block-kinds.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { textBlockHtml } from '#plan/pages/text-block.ts';
import { onLeavePage } from '#shell/cells.ts';

// The text block that is written in: the page may be drawn anew meanwhile, and the person goes on.
let writingIn: string | undefined;

onLeavePage(() => {
  writingIn = undefined;
});

const keyOf = ({ id }: Block) => `text:${id}`;

/** The editor for the words of a text block. */
export function textEditor(block: Block, save: (words: { html: string; body: string }) => void): HTMLElement {
  return createRichEditor({
    key: keyOf(block),
    html: textBlockHtml(block.config),
    alwaysTools: true,
    compactTools: isPhoneWidth(),
    placeholder: 'Anything worth keeping in view',
    save: (html, body) => save({ html, body }),
  });
}

/** The words of a text block, to be read with `read` and written in place. */
export function renderEditableText(
  block: Block,
  saveConfig: NonNullable<BlockActions['saveConfig']>,
  read: (block: Block, write: () => void) => HTMLElement,
): HTMLElement {
  const element = makeDiv('dash-writable');
  let current = block;
  const show = (content: HTMLElement) => {
    setChildren(element, content);
    // The block knows by then that this is in it.
    queueMicrotask(() => {
      element.closest('.dash-block')?.classList.toggle('is-written', writingIn === block.id);
    });
  };

  const showWords = () => {
    const words = read(current, write);
    if (words instanceof HTMLButtonElement) {
      show(words);
      return;
    }
    words.title = 'Double-click to edit';
    words.tabIndex = 0;
    words.addEventListener('dblclick', write);
    words.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.target !== words) return;
      event.preventDefault();
      write();
    });
    show(words);
  };

  const leave = () => {
    if (writingIn !== block.id) return;
    writingIn = undefined;
    flushRichSave(keyOf(block));
    // What is pressed beside the text stays under the pointer until then.
    afterPointerUp(showWords);
  };

  const showEditor = () => {
    const editor = textEditor(current, (words) => {
      current = { ...current, config: { ...current.config, ...words } };
      saveConfig(words);
    });
    onEditorLeft(editor, leave);
    takeEscape(editor, () => {
      leave();
      return true;
    });
    show(editor);
    return editor;
  };

  const write = () => {
    if (writingIn === block.id) return;
    writingIn = block.id;
    const text = showEditor().querySelector<HTMLElement>('.rich-body');
    if (!text) return;
    text.focus();
    setSelectionOffsets(text, Number.POSITIVE_INFINITY);
  };

  if (writingIn === block.id) showEditor();
  else showWords();
  return element;
}
