import '#notes/rich-text.css';
import './rich-editor.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { writingPlace } from '#foundation/ui/redraw.ts';
import { toggleChecklistTick } from './checklist-ticks.ts';
import { richEditorKeys } from './editor-keys.ts';
import type { RichEditorOptions } from './editor-options.ts';
import { keepLineInSight } from './line-in-sight.ts';
import { layOnPaper } from './paper.ts';
import { ToolRows } from './tool-rows.ts';
import { makeToolbar } from './toolbar.ts';
import { onEditorLeft, WrittenText } from './written-text.ts';

const leastWidth = 480;
const leastHeight = 260;

/** Shows the toolbar only while there is enough room around the editor. */
function watchRoom(editor: HTMLElement): void {
  let box: Element | undefined;
  const measure = () => {
    const around = editor.closest('.dash-block') ?? editor.closest('.np-box') ?? editor;
    if (around !== box) {
      observer.disconnect();
      observer.observe(around);
      box = around;
    }
    const { width, height } = around.getBoundingClientRect();
    editor.classList.toggle('is-small', width < leastWidth || height < leastHeight);
  };
  // In the next frame, because showing the toolbar changes an observed size, which isn't allowed within the callback.
  const observer = new ResizeObserver(() => requestAnimationFrame(measure));
  observer.observe(editor);
}

/**
 * Creates a rich-text editor. The text is kept as a draft under its key, and is saved after a pause, when the editor is
 * left, and by `flushRichSave`.
 */
export function createRichEditor(options: RichEditorOptions): HTMLElement {
  const editor = makeDiv('rich-wrap');
  editor.toggleAttribute(writingPlace, true);
  const text = new WrittenText(editor, options);
  const rows = new ToolRows(text);
  const head = makeDiv('rich-head', makeToolbar(text, rows, options), rows.colours, rows.link);
  editor.append(head, text.body);
  if (options.look) layOnPaper(text.body, options.look);
  else text.body.classList.add('is-framed');
  if (options.alwaysTools) editor.classList.add('is-tools');
  keepLineInSight(text.body);
  if (options.toolsWhenLarge) {
    editor.classList.add('is-small');
    watchRoom(editor);
  }
  // Their room would stay empty. While the press that leaves the editor lasts, nothing moves.
  onEditorLeft(editor, () => afterPointerUp(() => rows.close()));
  richEditorKeys(text, options);
  toggleChecklistTick(text);
  return editor;
}
