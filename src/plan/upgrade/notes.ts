import { migrationId, stableId } from '#plan/document/ids.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import { defaultNotepadIds, standingPages } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { twinKey } from '#plan/pages/block-copies.ts';
import { dashboardsFor } from '#plan/pages/layout-keys.ts';
import { allLayoutBlocks, layoutColumns } from '#plan/pages/layout-model.ts';

/** A page of a notebook, from the time when notebooks contained their pages. */
interface OlderPage extends BlockConfig {
  id: string;
  title?: string;
  body?: string;
  html?: string;
  createdAt?: string;
  updatedAt?: string;
}
type OlderSection = NotebookSection & { pages?: OlderPage[] };
type OlderNotebook = Omit<Notebook, 'sections'> & { sections: OlderSection[] };

const textOf = (value: unknown): string => String(value ?? '');

/** Makes the two fields for the Priority Pin of a note the same. */
export function pinNotesByBothNames({ notes }: PlanDocument): void {
  for (const note of notes) if (note.pinned || note.starred) note.pinned = note.starred = true;
}

/**
 * Moves the texts that were typed into the first kind of note box to pages of a notebook, which the boxes then show.
 */
export function fileTextsOfBoxes(plan: PlanDocument): void {
  for (const layout of plan.dashboards) {
    for (const block of allLayoutBlocks(layout)) {
      const { pageId, text } = block.config;
      if (block.kind !== 'notepad' || pageId || typeof text !== 'string' || !text.trim()) continue;
      const { notebook, section } = scratchSection(plan);
      const page: OlderPage = {
        id: migrationId('pg'),
        title: block.title || layout.name || 'Notepad',
        body: text,
        createdAt: new Date().toISOString(),
      };
      section.pages = [...(section.pages ?? []), page];
      Object.assign(block.config, { notepadId: notebook.id, pageId: page.id });
      delete block.config.text;
    }
  }
}

function scratchSection(plan: PlanDocument): { notebook: OlderNotebook; section: OlderSection } {
  const notebooks: OlderNotebook[] = plan.notepads;
  let notebook = notebooks.find(({ name }) => name === 'Scratch');
  if (!notebook) {
    notebook = {
      id: migrationId('np'),
      name: 'Scratch',
      glyph: '🗒️',
      sections: [],
      order: notebooks.length,
      createdAt: new Date().toISOString(),
    };
    notebooks.push(notebook);
  }
  const section: OlderSection = notebook.sections[0] ?? { id: migrationId('ns'), name: 'From boxes' };
  if (!notebook.sections.length) notebook.sections.push(section);
  return { notebook, section };
}

const { notebook: defaultNotebookId, section: defaultSectionId, todayPage, weekPage } = defaultNotepadIds;

/** Gives a plan the notebook with the notes of today and of the week. */
export function addDefaultNotebook(plan: PlanDocument): void {
  const notebooks: OlderNotebook[] = plan.notepads;
  if (notebooks.some(({ id }) => id === defaultNotebookId)) return;
  const createdAt = new Date().toISOString();
  const pages = standingPages.map((page) => ({ ...page, createdAt }));
  notebooks.push({
    id: defaultNotebookId,
    name: 'Default Notebook',
    sections: [{ id: defaultSectionId, name: 'Notes', pages }],
    order: notebooks.length,
    createdAt,
  });
}

/**
 * Makes the boxes of Today and of the week show their pages in the default notebook, unless they already show a note.
 */
export function bindStandingPages(plan: PlanDocument): void {
  const notebook = plan.notepads.find(({ id }) => id === defaultNotebookId);
  if (!notebook) return;
  if (notebook.name === 'Default Notepad') notebook.name = 'Default Notebook';
  for (const [page, pageId] of [
    ['today', todayPage],
    ['week', weekPage],
  ] as const) {
    const blocks = dashboardsFor(plan, page)
      .flatMap(layoutColumns)
      .flatMap((column) => column.blocks);
    for (const { kind, config } of blocks) {
      const isFree = !config.notepadId && !config.pageId && !config.noteId && !config.source;
      // A box with a text of its own shows that text, which `turnPagesIntoNotes` makes into a note.
      if (kind === 'notepad' && isFree && !ownText(config)) {
        Object.assign(config, { notepadId: defaultNotebookId, pageId });
      }
    }
  }
}

/** Turns the pages inside notebooks and the texts inside boxes into notes. */
export function turnPagesIntoNotes(plan: PlanDocument): void {
  const known = new Map(plan.notes.map((note) => [note.id, note]));
  const addNote = (note: Note) => {
    if (known.has(note.id)) return;
    known.set(note.id, note);
    plan.notes.push(note);
  };

  const now = new Date().toISOString();
  for (const notebook of plan.notepads as OlderNotebook[]) {
    for (const section of notebook.sections) {
      section.pages?.forEach((page, pageOrder) => {
        addNote({
          ...newNote(page.id, textOf(page.title), page, page.createdAt ?? now),
          notebookId: notebook.id,
          sectionId: section.id,
          pageOrder,
          ...(page.updatedAt && { updatedAt: page.updatedAt }),
        });
      });
      delete section.pages;
    }
  }
  for (const layout of plan.dashboards) {
    for (const block of allLayoutBlocks(layout)) {
      const text = takeOwnText(block);
      if (!text) continue;
      const title = block.title?.trim() || layout.name || '';
      const note = { ...newNote(`n-blk-${twinKey(block)}`, title, text, now), updatedAt: now };
      // Copies of one box in several layouts show the same note, unless their texts have become different.
      const other = known.get(note.id);
      if (other && (other.body !== note.body || other.html !== note.html)) {
        note.id = stableId('n-blk', JSON.stringify([note.id, note.body, note.html]));
      }
      block.config.noteId = note.id;
      addNote(note);
    }
  }
}

function newNote(id: string, title: string, { body, html }: BlockConfig, createdAt: string): Note {
  return {
    id,
    title,
    body: textOf(body),
    ...(typeof html === 'string' && html && { html }),
    attachedToType: null,
    attachedToId: null,
    pinned: false,
    createdAt,
  };
}

const withoutTags = (html: unknown): string => textOf(html).replace(/<[^<>]*>/g, ' ');

/** The text that is stored in a box itself. */
function ownText({ body, html }: BlockConfig): string {
  return textOf(body).trim() || withoutTags(html).trim();
}

function holdsItsText({ source, noteId, pageId, notepadId }: BlockConfig): boolean {
  if (source) return source === 'here';
  return ![noteId, pageId, notepadId].some((id) => typeof id === 'string');
}

/** Makes a box with a text of its own show a note instead. Returns that text, unless it is blank. */
function takeOwnText(block: Block): BlockConfig | undefined {
  const { config } = block;
  if (block.kind === 'note') {
    block.kind = 'notepad';
    config.source = 'note';
    return undefined;
  }
  if (block.kind !== 'notepad' || !holdsItsText(config)) return undefined;
  const { body, html } = config;
  const isWritten = ownText(config) !== '';
  config.source = 'note';
  delete config.body;
  delete config.html;
  return isWritten ? { body, html } : undefined;
}
