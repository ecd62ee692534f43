import type { Block } from '#plan/document/layout-types.ts';

const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** Whether a note box shows one note or a whole notebook. */
export function noteBlockSource({ config }: Pick<Block, 'config'>): 'note' | 'notebook' {
  const { source, noteId, pageId, notepadId } = config;
  if (source === 'note' || source === 'here') return 'note';
  const hasPage = textOf(pageId) !== undefined;
  if (source === 'notebook') return hasPage ? 'note' : 'notebook';
  if (textOf(noteId) !== undefined || hasPage) return 'note';
  return textOf(notepadId) === undefined ? 'note' : 'notebook';
}

/** The note that a note box shows, or none. */
export function noteBlockNoteId({ config }: Pick<Block, 'config'>): string | undefined {
  return textOf(config.noteId) || textOf(config.pageId) || undefined;
}
