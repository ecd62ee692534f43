import { releaseImage, saveImage } from '#cloud/image-store.ts';
import type { Attachment } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { randomId } from '#plan/document/ids.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { AttachmentTarget } from '#tasks/task-parts.ts';

const pdfType = 'application/pdf';
const largestPdf = 5 * 1024 * 1024;
const saysMs = 5_000;

/** The file types that can be attached, for a file field. */
export const attachableTypes = `image/*,${pdfType}`;

export const isAttachable = ({ type }: Pick<File, 'type'>): boolean =>
  type.startsWith('image/') || type === pdfType;

export const isPdf = ({ type }: Pick<Attachment, 'type'>): boolean => type === pdfType;

const recordOf = ({ data }: PlanStore, { kind, id }: AttachmentTarget) =>
  kind === 'task' ? recordById(data.tasks, id) : recordById(data.notes, id);

/** The files of a task or note. */
export function attachmentsOf(store: PlanStore, target: AttachmentTarget): readonly Attachment[] {
  return recordOf(store, target)?.attachments ?? [];
}

function setAttachments(
  store: PlanStore,
  { kind, id }: AttachmentTarget,
  attachments: readonly Attachment[],
): void {
  const changes = { attachments: attachments.length > 0 ? [...attachments] : undefined };
  if (kind === 'task') store.updateTask(id, changes);
  else store.updateNote(id, changes);
}

/** Browsers give pasted screenshots a generic name. */
const nameOf = ({ name }: File): string =>
  !name || /^image\.(png|jpe?g)$/i.test(name) ? 'Screenshot' : name;

/** Returns the files that can be attached. If some can't, the person is told. */
function takeAttachable(files: readonly File[]): File[] {
  const attachable = files.filter(isAttachable);
  if (attachable.length < files.length) showPlainToast('Only pictures and PDFs can be attached', saysMs);
  const light = attachable.filter((file) => !isPdf(file) || file.size <= largestPdf);
  if (light.length < attachable.length) showPlainToast('PDFs over 5 MB can’t be attached', saysMs);
  return light;
}

/** Attaches pictures and PDF files to a task or note, as one undo step. Returns whether any was added. */
export async function attachFiles(
  store: PlanStore,
  target: AttachmentTarget,
  files: readonly File[],
): Promise<boolean> {
  const taken = takeAttachable(files);
  // All at once, because the page may be closed before the pictures among them are reduced.
  const imageIds = await Promise.all(taken.map((file) => saveImage(file)));
  if (!recordOf(store, target)) {
    for (const id of imageIds) releaseImage(id);
    return false;
  }
  const addedAt = new Date().toISOString();
  const added = taken.flatMap((file, at) => {
    const imageId = imageIds[at];
    if (!imageId) return [];
    const { type, size } = file;
    return { id: randomId('at'), imageId, name: nameOf(file), type, size, addedAt };
  });
  if (added.length === 0) return false;
  store.batch(added.length > 1 ? 'Added attachments' : 'Added an attachment', () =>
    setAttachments(store, target, [...attachmentsOf(store, target), ...added]),
  );
  return true;
}

/** Removes a file from a task or note, and offers to undo that. */
export function removeAttachment(
  store: PlanStore,
  target: AttachmentTarget,
  { id, imageId, name }: Attachment,
): void {
  const left = attachmentsOf(store, target).filter((each) => each.id !== id);
  store.batch('Removed an attachment', () => setAttachments(store, target, left));
  releaseImage(imageId);
  undoToast(store, `Removed ${name}`);
}
