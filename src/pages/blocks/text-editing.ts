import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { ownState } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { setSelectionOffsets } from '#notes/editor/caret.ts';
import { flushRichSave, richDrafts } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { onEditorLeft } from '#notes/editor/written-text.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { textBlockHtml } from '#plan/pages/text-block.ts';

/** What changes the words of a text block: while they are written, and once they are. */
interface WordsWriter {
  keepConfig: (words: BlockConfig) => void;
  saveConfig: (words: BlockConfig) => void;
}

const wordsOf = ({ html, body }: BlockConfig): BlockConfig => ({ html, body });

// The words that each text had when somebody began to write in it. The page may be drawn anew meanwhile.
const wordsBefore = new Map<string, BlockConfig>();

/**
 * The editor for the words of a text block. All that is written until it is left is one step to undo; `leave` is for
 * whoever is about to take the editor away.
 */
export function writtenBlock(
  block: Block,
  { keepConfig, saveConfig }: WordsWriter,
  onLeft = () => {},
  onEscape?: () => void,
): { editor: HTMLElement; leave: () => void } {
  const key = `text:${block.id}`;
  let words = wordsOf(block.config);
  const editor = createRichEditor({
    key,
    html: textBlockHtml(block.config),
    alwaysTools: true,
    compactTools: isPhoneWidth(),
    placeholder: 'Anything worth keeping in view',
    onEscape,
    save(html, body) {
      if (!wordsBefore.has(key)) wordsBefore.set(key, words);
      words = { html, body };
      keepConfig(words);
    },
  });
  const leave = () => {
    flushRichSave(key);
    const before = wordsBefore.get(key);
    wordsBefore.delete(key);
    if (before) {
      keepConfig(before);
      saveConfig(words);
    }
    onLeft();
  };
  onEditorLeft(editor, leave);
  // Whoever closes the window around it has left it, too. After a mere redraw the draft goes on in the next editor.
  const leaveWithWindow = () => {
    if (!editor.isConnected && !richDrafts.has(key)) leave();
  };
  editor.addEventListener('focusout', () => setTimeout(() => afterPointerUp(leaveWithWindow)));
  return { editor, leave };
}

/** The words of a text block, to be read with `read` and written in place. */
export function renderEditableText(
  block: Block,
  writer: WordsWriter,
  read: (block: Block, write: () => void) => HTMLElement,
): HTMLElement {
  const isWriting = ownState(`writing ${block.id}`, false);
  const element = makeDiv('dash-writable');
  element.dataset.words = block.id;
  if (isWriting.value) {
    const stop = () => {
      isWriting.value = false;
    };
    const { editor, leave } = writtenBlock(block, writer, stop, () => leave());
    element.append(editor);
    return element;
  }

  const write = () => {
    isWriting.value = true;
    drawNow();
    const text = document.querySelector<HTMLElement>(`[data-words="${CSS.escape(block.id)}"] .rich-body`);
    if (!text) return;
    text.focus();
    setSelectionOffsets(text, Number.POSITIVE_INFINITY);
  };
  const words = read(block, write);
  element.append(words);
  if (words instanceof HTMLButtonElement) return element;
  words.title = 'Double-click to edit';
  words.tabIndex = 0;
  words.addEventListener('dblclick', write);
  words.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.target !== words) return;
    event.preventDefault();
    write();
  });
  return element;
}
