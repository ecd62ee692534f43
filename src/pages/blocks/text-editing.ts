import { makeDiv } from '#foundation/ui/element.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { setSelectionOffsets } from '#notes/editor/caret.ts';
import { flushRichSave, richDrafts } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { onEditorLeft } from '#notes/editor/written-text.ts';
import type { BlockSettingsContext } from '#pages/block-kinds.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { textBlockHtml } from '#plan/pages/text-block.ts';

/**
 * Reads and saves the text of a text block: `keepConfig` while the person is writing, `saveConfig` once they have
 * finished.
 */
type WordsWriter = Pick<BlockSettingsContext, 'configNow' | 'keepConfig' | 'saveConfig'>;

const wordsOf = ({ html, body }: BlockConfig): BlockConfig => ({ html, body });

// For each block that is being edited, the text from before, and the markup that was last saved. They are kept here
// because the page may be redrawn meanwhile.
const written = new Map<string, { before: BlockConfig; html: string }>();

/** The text that an undo brings back: the one from before, or what others have written since. */
function wordsBefore(key: string, stored: BlockConfig): BlockConfig {
  const own = written.get(key);
  return own && own.html === stored.html ? own.before : wordsOf(stored);
}

/**
 * The editor for the text of a block. Everything written until the editor is left is one step to undo. `leave` is for
 * code that is about to remove the editor.
 */
export function writtenBlock(
  block: Block,
  { configNow, keepConfig, saveConfig }: WordsWriter,
  onLeft = () => {},
  onEscape?: () => void,
): { editor: HTMLElement; leave: () => void } {
  const key = `text:${block.id}`;
  const editor = createRichEditor({
    key,
    html: textBlockHtml(block.config),
    latest() {
      const config = configNow();
      return config && { html: textBlockHtml(config) };
    },
    alwaysTools: true,
    compactTools: isPhoneWidth(),
    placeholder: 'Anything worth keeping in view',
    onEscape,
    save(html, body) {
      keepConfig((stored) => {
        written.set(key, { before: wordsBefore(key, stored), html });
        return { html, body };
      });
    },
  });
  const leave = () => {
    flushRichSave(key);
    if (written.has(key)) {
      let words: BlockConfig = {};
      keepConfig((stored) => {
        words = wordsOf(stored);
        return wordsBefore(key, stored);
      });
      written.delete(key);
      saveConfig(words);
    }
    onLeft();
  };
  onEditorLeft(editor, leave);
  // If the window around the editor was closed, the editor has been left, too. After a redraw there is still a draft,
  // and the next editor continues with it.
  const leaveWithWindow = () => {
    if (!editor.isConnected && !richDrafts.has(key)) leave();
  };
  editor.addEventListener('focusout', () => setTimeout(() => afterPointerUp(leaveWithWindow)));
  return { editor, leave };
}

/** The text of a block, drawn by `read` until the person starts editing it in place. */
export function renderEditableText(
  block: Block,
  writer: WordsWriter,
  read: (block: Block, write: () => void) => HTMLElement,
): HTMLElement {
  const isWriting = ownSignal(`writing ${block.id}`, false);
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
