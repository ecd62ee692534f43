import { makeDiv, setChildren } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/floating.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { setSelectionOffsets } from '#notes/editor/caret.ts';
import { flushRichSave } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { onEditorLeft } from '#notes/editor/written-text.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { textBlockHtml } from '#plan/pages/text-block.ts';
import { onLeavePage } from '#shell/cells.ts';

// The text block that is written in: the page may be drawn anew meanwhile, and the person goes on.
let writingIn: string | undefined;

onLeavePage(() => {
  writingIn = undefined;
});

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
): { editor: HTMLElement; leave: () => void } {
  const key = `text:${block.id}`;
  let words = wordsOf(block.config);
  const editor = createRichEditor({
    key,
    html: textBlockHtml(block.config),
    alwaysTools: true,
    compactTools: isPhoneWidth(),
    placeholder: 'Anything worth keeping in view',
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
  return { editor, leave };
}

/** The words of a text block, to be read with `read` and written in place. */
export function renderEditableText(
  block: Block,
  writer: WordsWriter,
  read: (block: Block, write: () => void) => HTMLElement,
): HTMLElement {
  const element = makeDiv('dash-writable');
  let current = block;
  const show = (content: HTMLElement) => setChildren(element, content);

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

  const stopWriting = () => {
    if (writingIn !== block.id) return;
    writingIn = undefined;
    // What is pressed beside the text stays under the pointer until then.
    afterPointerUp(showWords);
  };

  const showEditor = () => {
    const follow = (write: 'keepConfig' | 'saveConfig') => (words: BlockConfig) => {
      current = { ...current, config: { ...current.config, ...words } };
      writer[write](words);
    };
    const { editor, leave } = writtenBlock(
      current,
      { keepConfig: follow('keepConfig'), saveConfig: follow('saveConfig') },
      stopWriting,
    );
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
