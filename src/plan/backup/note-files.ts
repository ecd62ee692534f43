import { recordById } from '#foundation/records.ts';
import type { ZipEntry } from '#foundation/zip.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { htmlToPlainText } from '#plan/notes/markup.ts';
import { safeFileName } from './file-names.ts';

function folderOf({ notebookId }: Note, { notepads }: PlanDocument): string {
  if (!notebookId) return 'No notebook';
  return safeFileName(recordById(notepads, notebookId)?.name ?? '', 'Notebook');
}

/** Every note as a text file, in a folder for each notebook. */
export function noteTextFiles(plan: PlanDocument): ZipEntry[] {
  const encoder = new TextEncoder();
  // Some systems don't tell upper and lower case apart.
  const taken = new Map<string, number>();
  const freeName = (path: string): string => {
    const known = path.toLowerCase();
    const count = (taken.get(known) ?? 0) + 1;
    taken.set(known, count);
    return count === 1 ? `${path}.txt` : freeName(`${path} (${count})`);
  };
  return plan.notes.flatMap((note) => {
    const { title, html, body, deletedAt } = note;
    if (deletedAt) return [];
    const text = html ? htmlToPlainText(html, '• ') : (body ?? '');
    return {
      name: freeName(`notes/${folderOf(note, plan)}/${safeFileName(title, 'Untitled')}`),
      data: encoder.encode(`${title}\n\n${text}\n`),
    };
  });
}
