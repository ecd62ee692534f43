import './text-preview.css';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';

const checklistLine = /^(\s*)\[([ x])\] (.*)$/;

function previewLine(line: string): Child {
  const [, indent = '', mark, words = ''] = checklistLine.exec(line) ?? [];
  if (mark === undefined) return line;
  const isDone = mark === 'x';
  const box = buildElement('span', {
    class: isDone ? 'note-ref-chk is-done' : 'note-ref-chk',
    role: 'img',
    'aria-label': isDone ? 'Done' : 'To do',
  });
  return [indent, box, isDone ? makeSpan('note-ref-done', words) : words];
}

/** The plain text of a note on a card. Completed checklist items are struck through. */
export function checklistPreview(text: string): HTMLElement {
  const lines = text.split('\n').map((line, index) => [index > 0 && '\n', previewLine(line)]);
  return makeDiv('note-ref-body', lines);
}
