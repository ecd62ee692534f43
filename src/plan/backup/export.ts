import { buildStoredZip, isZip, readZip, type ZipEntry } from '#foundation/zip.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { backupFileName, makeBackup } from './backup.ts';
import { safeFileName } from './file-names.ts';
import { noteTextFiles } from './note-files.ts';
import { tasksCsv } from './task-table.ts';

/** The file extensions for pictures, by the type of the picture. For any other type it is "jpg". */
const endings: ReadonlyMap<string, string> = new Map([
  ['image/jpeg', 'jpg'],
  ['image/png', 'png'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
  ['image/heic', 'heic'],
  ['image/svg+xml', 'svg'],
  ['application/pdf', 'pdf'],
]);

const photoName = (id: string) => `photos/${safeFileName(id, 'photo')}`;

/** The name of an archive with everything in it that is made on the given date. */
export function exportFileName(date: Date = new Date()): string {
  return backupFileName(date).replace('-backup-', '-export-').replace('.json', '.zip');
}

/** Everything that a person has here, in one archive. */
export interface PlanExport {
  readonly archive: Uint8Array<ArrayBuffer>;
  readonly photos: number;
  /** How many pictures could not be read. */
  readonly missing: number;
}

/** Puts a plan into an archive: a backup, the tasks as a table, the notes as texts, and the pictures. */
export async function buildExport(
  plan: PlanDocument,
  imageIds: readonly string[],
  loadImage: (id: string) => Promise<Blob | null>,
  moment: Date = new Date(),
): Promise<PlanExport> {
  const encoder = new TextEncoder();
  // The whole plan goes in before the first picture, because it may change while pictures load.
  const entries: ZipEntry[] = [
    { name: backupFileName(moment), data: encoder.encode(JSON.stringify(makeBackup(plan), null, 2)) },
    { name: 'tasks.csv', data: encoder.encode(tasksCsv(plan)) },
    ...noteTextFiles(plan),
  ];
  const texts = entries.length;
  for (const id of imageIds) {
    try {
      const image = await loadImage(id);
      if (!image) continue;
      const name = `${photoName(id)}.${endings.get(image.type) ?? 'jpg'}`;
      entries.push({ name, data: new Uint8Array(await image.arrayBuffer()) });
    } catch {
      // The picture is missing, and counted as such below.
    }
  }
  const photos = entries.length - texts;
  return { archive: buildStoredZip(entries, moment), photos, missing: imageIds.length - photos };
}

/**
 * The contents of a file that was chosen to be restored: the text of a backup, and the pictures by their file names.
 */
export interface BackupFile {
  readonly text: string;
  readonly photos: ReadonlyMap<string, Blob>;
}

const isBackupName = (name: string) => /(^|\/)orvane-backup-[^/]*\.json$/.test(name);

/** Reads a backup, or an archive that contains one, even if somebody has unpacked it and packed it again. */
export async function readBackupFile(file: Blob): Promise<BackupFile | undefined> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (!isZip(bytes)) return { text: new TextDecoder().decode(bytes), photos: new Map() };
  const entries = (await readZip(bytes)).filter(({ name }) => !name.startsWith('__MACOSX/'));
  const backup = entries.find(({ name }) => isBackupName(name));
  if (!backup) return undefined;
  const photos = entries.flatMap(({ name, data }): [string, Blob][] => {
    const [, path, ending] = /(photos\/[^/]+)\.(\w+)$/.exec(name) ?? [];
    const type = [...endings].find(([, each]) => each === ending)?.[0];
    return path && type ? [[path, new Blob([data], { type })]] : [];
  });
  return { text: new TextDecoder().decode(backup.data), photos: new Map(photos) };
}

/** The pictures of a backup that a plan uses, by their ids. */
export function photosOf(plan: PlanDocument, { photos }: BackupFile): Map<string, Blob> {
  return new Map(
    collectImageIdsInUse(plan).flatMap((id): [string, Blob][] => {
      const photo = photos.get(photoName(id));
      return photo ? [[id, photo]] : [];
    }),
  );
}
