/*
 * Lets one block show either a single note or a whole notebook, and builds the settings for both.
 * Drawing and titles go to the note box code. The settings ask `noteBlockSource` which of the two
 * the block holds, then pass changes to `write`, which puts them in the block's config.
 */
import { configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { noteBoxTitleLink, renderNoteBox, showNote, showNotebook } from '#notes/box/note-box.ts';
import { buildNotebookSelect, makeNotePicker } from '#notes/box/note-pickers.ts';
import {
  type BlockKind,
  type BlockSettingsContext,
  type BlockSettingsRows,
  registerBlockKinds,
} from '#pages/block-kinds.ts';
import { noteBlockNoteId, noteBlockSource } from '#plan/notes/note-block.ts';
import { textFonts, textHeights, textPaperStyles, textSizes } from '#plan/notes/note-looks.ts';

const layouts = [
  { id: 'top', label: 'Top' },
  { id: 'side', label: 'Side' },
] as const;

function notebookRows({ store, block, write }: BlockSettingsContext): HTMLElement[] {
  // Config values can be missing. Without a text id for the notebook only the picker is shown, as
  // the other rows make sense for a chosen notebook alone.
  const { notepadId, layout, showSections, showPages } = block.config;
  const id = typeof notepadId === 'string' ? notepadId : undefined;
  const pick = settingsRow(
    'Notebook',
    buildNotebookSelect(store, id, (picked) => write(showNotebook(picked))),
  );
  if (!id) return [pick];
  // Both switches count as on unless the config holds `false`, so a block that never stored them
  // shows sections and pages. A flip writes the opposite of the state at the time of drawing: if
  // `showPages` is missing, the first flip stores `false`.
  const part = (label: string, what: string, key: string, isOn: boolean) =>
    switchRow({
      label,
      on: isOn,
      flip: () => write({ [key]: !isOn }),
      title: isOn ? `Hide ${what} — the box shows the open page.` : `Show ${what}.`,
    });
  return [
    pick,
    selectRow('Sections', layout === 'side' ? 'side' : 'top', layouts, (picked) => write({ layout: picked })),
    part('Show sections', 'the sections', 'showSections', showSections !== false),
    part('Show pages', 'the list of pages', 'showPages', showPages !== false),
  ];
}

function settings(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write } = context;
  const isNotebook = noteBlockSource(block) === 'notebook';
  // The empty id stands for no choice of its own. A missing config key reads as an empty string
  // too, so such a block has this entry selected, and picking it again clears an earlier look.
  const usual = { id: '', label: isNotebook ? 'As the notebook' : 'Default' };
  const look = (label: string, key: string, choices: readonly { id: string; label: string }[]) =>
    selectRow(label, String(block.config[key] ?? ''), [usual, ...choices], (picked) =>
      write({ [key]: picked }),
    );
  return {
    content: [
      isNotebook
        ? notebookRows(context)
        : settingsRow(
            'Note',
            makeNotePicker(store, noteBlockNoteId(block), (id) => write(showNote(id))),
          ),
      configSectionHead('Look'),
      look('Paper', 'paper', textPaperStyles),
      look('Text size', 'size', textSizes),
      look('Font', 'font', textFonts),
      selectRow('Height', String(block.config.lines ?? '0'), textHeights, (lines) => write({ lines })),
    ],
  };
}

/**
 * One object serves both kinds registered below. The title and its link come from the same call,
 * so they agree; the plain word is used if there is no link.
 */
const noteBox: BlockKind = {
  draw: ({ store, block, saveConfig }) => renderNoteBox({ store, saveConfig }, block),
  title: (block, place) => noteBoxTitleLink(place, block)?.text ?? 'Note',
  titleLink: (block, place) => noteBoxTitleLink(place, block),
  settings,
};

registerBlockKinds({ notepad: noteBox, note: noteBox });
