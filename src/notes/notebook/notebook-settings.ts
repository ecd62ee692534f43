import { Signal } from '#foundation/signals.ts';
import { huePicker } from '#foundation/ui/colours.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { iconFold } from '#foundation/ui/icon-fold.ts';
import { configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { openSideWindow, type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { textFonts, textPaperStyles, textSizes } from '#plan/notes/note-looks.ts';
import { notebookGlyph } from '#shell/notebook-glyph.ts';
import {
  changeNotebook,
  type NotebookPlace,
  notebookSettingsKey,
  notebookViewSelect,
} from './notebook-header.ts';
import { notebookPieces } from './notebook-pieces.ts';

const seclusion =
  'Only shown on its own page: not in All notes or any view, search, widgets, Assistant or AI apps.';

const layouts = [
  { id: 'side', label: 'Pages down the left' },
  { id: 'top', label: 'Tabs across the top' },
] as const;

/** Whether the icons are shown in the settings. */
const showsIcons = new Signal(false);

function nameField(place: NotebookPlace): HTMLInputElement {
  const { name } = place.notebook;
  const field = textInput('Notebook name', name);
  field.ariaLabel = 'Name';
  field.addEventListener('change', () => {
    const typed = field.value.trim();
    if (typed && typed !== name) changeNotebook(place, 'Renamed a notebook', { name: typed });
  });
  return field;
}

function generalPane(place: NotebookPlace): SidePane['body'] {
  const { store, notebook } = place;
  const { id, secluded = false, glyph, hue } = notebook;
  return [
    settingsRow('Name', nameField(place)),
    settingsRow('View', notebookViewSelect(place)),
    switchRow({
      label: 'Secluded notebook',
      on: secluded,
      title: seclusion,
      flip: () => store.batch('Changed who sees a notebook', () => store.setNotebookSecluded(id, !secluded)),
    }),
    settingsRow(
      'Icon',
      iconFold({
        label: 'Change icon',
        value: glyph,
        hue,
        isOpen: showsIcons.value,
        onToggle: () => {
          showsIcons.value = !showsIcons.value;
        },
        onPick: (picked) => changeNotebook(place, 'Changed the icon', { glyph: picked }),
      }),
      { wide: true },
    ),
    settingsRow(
      'Color',
      huePicker({
        value: hue,
        inherit: 'No color',
        onPick: (picked) => changeNotebook(place, 'Changed the color', { hue: picked ?? undefined }),
      }),
      { wide: true },
    ),
    settingsRow('Linked to', notebookPieces.renderLinkedStrip(store, id), { wide: true }),
  ];
}

function lookPane(place: NotebookPlace): SidePane['body'] {
  const { store, notebook } = place;
  const { id, layout, look = {}, sections } = notebook;
  const pickLook = (key: 'paper' | 'size' | 'font') => (picked: string) =>
    changeNotebook(place, 'Changed the look of a notebook', { look: { ...look, [key]: picked } });
  return [
    selectRow('Layout', layout ?? 'side', layouts, (picked) =>
      changeNotebook(place, 'Changed the layout', { layout: picked }),
    ),
    selectRow('Paper', look.paper ?? 'plain', textPaperStyles, pickLook('paper')),
    selectRow('Text size', look.size ?? 'medium', textSizes, pickLook('size')),
    selectRow('Font', look.font ?? 'app', textFonts, pickLook('font')),
    configSectionHead('Section colors'),
    ...sections.map((section) =>
      settingsRow(
        section.name,
        huePicker({
          value: section.hue,
          inherit: 'No color',
          onPick: (hue) => store.batch('Changed the color', () => store.setSectionHue(id, section.id, hue)),
        }),
        { wide: true },
      ),
    ),
  ];
}

function deletePane({ store, notebook, go }: NotebookPlace, close: () => void): HTMLElement {
  return settingsRow(
    'Delete this notebook',
    confirmButton({
      label: 'Delete notebook',
      confirm: 'Delete it and every page',
      title: 'Moves the notebook and its pages to the Trash.',
      key: `delete-notebook:${notebook.id}`,
      onConfirm: () => {
        close();
        store.deleteNotepad(notebook.id);
        go('notes');
        undoToast(store, 'Deleted', () => go('notes'));
      },
    }),
    { blurb: 'It and every page go to the Trash, for 30 days.' },
  );
}

/** Opens the settings of a notebook beside its page. */
export function openNotebookSettings({ store, notebook: { id }, view, go }: NotebookPlace): void {
  showsIcons.value = false;
  openSideWindow({
    key: notebookSettingsKey(id),
    draw: (close) => {
      const notebook = store.notepad(id);
      if (!notebook) return null;
      const place = { store, notebook, view, go };
      return {
        name: notebook.name,
        kind: 'Notebook',
        glyph: notebookGlyph(notebook, 24),
        panes: [
          { id: 'general', label: 'General', body: generalPane(place) },
          { id: 'look', label: 'Look', body: lookPane(place) },
          { id: 'sharing', label: 'Sharing', body: [notebookPieces.sharingPane?.(store, notebook)] },
          { id: 'delete', label: 'Delete', danger: true, body: [deletePane(place, close)] },
        ],
      };
    },
  });
}
