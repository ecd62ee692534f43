import { type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { nameWithEmoji } from '#foundation/ui/glyph.ts';
import { choiceMenu } from '#tasks/pickers/choice-menu.ts';
import { attachControls } from './attach-field.ts';
import { captureParts } from './capture-parts.ts';
import { type FieldsView, whereRow } from './field-row.ts';
import { linkedToRow } from './linked-to.ts';
import { type NewItem, withLink } from './new-item.ts';

const pencil = '\u270F\uFE0F';
const compactToolsQuery = '(max-width: 40em)';

/**
 * Opens the editor for the sketch of a new note. Once there is something on it, the sheet shows the sketch instead of
 * the text.
 */
function openSketch({ item: { store, note }, keepSoon }: FieldsView): void {
  captureParts.openSketchEditor(store, note.sketch, (sketch) => {
    note.sketch = sketch;
    note.showsSketch = sketch !== undefined;
    keepSoon();
  });
}

function modeButtons(view: FieldsView): HTMLElement {
  const { note } = view.item;
  const pick = (showsSketch: boolean) => {
    if (showsSketch && !note.sketch) {
      openSketch(view);
      return;
    }
    note.showsSketch = showsSketch;
  };
  const mode = (label: string, showsSketch: boolean) => {
    const isOn = note.showsSketch === showsSketch;
    const button = makeButton(isOn ? 'seg-b on' : 'seg-b', () => pick(showsSketch), label);
    button.ariaPressed = String(isOn);
    return button;
  };
  return makeDiv('seg-toggle newitem-modes', mode('Text', false), mode('Sketch', true));
}

function textBody(item: NewItem, modes: HTMLElement): HTMLElement {
  const editor = captureParts.createRichEditor({
    key: item.noteKey,
    html: item.typed.html,
    placeholder: 'Write anything…',
    alwaysTools: true,
    oneLine: true,
    compactTools: matchMedia(compactToolsQuery).matches,
    save: (html, text) => Object.assign(item.typed, { html, text }),
  });
  editor.querySelector('.rich-tools')?.prepend(modes);
  return editor;
}

function sketchBody(view: FieldsView, modes: HTMLElement): Child {
  const { sketch } = view.item.note;
  const open = makeButton(
    'newitem-sketch',
    () => openSketch(view),
    sketch && captureParts.sketchPreview(sketch),
    sketch ? `${pencil} Edit sketch` : `${pencil} Tap to draw`,
  );
  open.ariaLabel = sketch ? 'Edit the sketch' : 'Draw a sketch';
  return [modes, open];
}

/** The fields of a new note. */
export function noteFields(view: FieldsView): Child[] {
  const { item } = view;
  const { store, note } = item;
  const notebooks = [...store.data.notepads].sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
  const modes = modeButtons(view);
  return [
    whereRow(
      'Notebook',
      choiceMenu(
        'Notebook',
        [
          ['', 'No notebook'],
          ...notebooks.map(({ id, glyph, name }) => [id, nameWithEmoji(glyph, name)] as const),
        ],
        note.notebookId ?? '',
        (id) => {
          note.notebookId = id || null;
        },
      ),
    ),
    note.showsSketch ? sketchBody(view, modes) : textBody(item, modes),
    linkedToRow(
      view,
      {
        pillarsNow: () => note.pillarIds,
        setPillars: (ids) => {
          note.pillarIds = ids;
        },
        links: {
          now: note.links,
          set: (link, on) => {
            note.links = withLink(note.links, link, on);
          },
        },
      },
      attachControls(note, view.keepSoon),
    ),
  ];
}
