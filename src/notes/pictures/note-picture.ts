import { releaseImage, saveImage } from '#cloud/image-store.ts';
import { recordById } from '#foundation/records.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { pictureElement, showStoredImage } from './stored-image.ts';

/** Whether a note has a picture, either stored or on the web. */
export function hasNotePicture({ imageId, imageUrl }: Pick<Note, 'imageId' | 'imageUrl'>): boolean {
  return Boolean(imageId || imageUrl);
}

/** The picture of a note. Null if it has none. */
export function notePictureView(note: Note, className = 'note-ref-image'): HTMLElement | null {
  const { imageId, imageUrl, title } = note;
  if (!hasNotePicture(note)) return null;
  const image = pictureElement(title || 'A picture');
  const box = makeDiv(className, image);
  const say = (text: string) => image.replaceWith(makeSpan('note-no-picture', text));
  if (imageUrl) {
    image.addEventListener('error', () => say('That link did not load.'));
    image.src = imageUrl;
  } else if (imageId) {
    showStoredImage(image, imageId, 'This picture was added on another device.', say);
  }
  return box;
}

function setPicture(
  store: PlanStore,
  noteId: string,
  label: string,
  picture: Pick<Note, 'imageId' | 'imageUrl'>,
): void {
  const former = recordById(store.data.notes, noteId)?.imageId;
  store.batch(label, () =>
    store.updateNote(noteId, { imageId: picture.imageId, imageUrl: picture.imageUrl }),
  );
  releaseImage(former);
}

/** Sets the picture of a note from a file. */
export async function setNotePictureFile(
  store: PlanStore,
  { id }: Pick<Note, 'id'>,
  file: File,
): Promise<void> {
  const former = recordById(store.data.notes, id);
  const imageId = await saveImage(file, { imageId: former?.imageId, imageUrl: former?.imageUrl });
  if (!imageId) return;
  if (recordById(store.data.notes, id)) setPicture(store, id, 'Changed the picture', { imageId });
  else releaseImage(imageId);
}

/** Sets the picture of a note from a web address. */
export function setNotePictureLink(store: PlanStore, { id }: Pick<Note, 'id'>, imageUrl: string): void {
  setPicture(store, id, 'Changed the picture', { imageUrl });
}

/** Removes the picture that a note was drawn with. If it has another one by now, that stays. */
export function clearNotePicture(store: PlanStore, { id, imageId, imageUrl }: Note): void {
  const stored = recordById(store.data.notes, id);
  if (stored?.imageId === imageId && stored?.imageUrl === imageUrl) {
    setPicture(store, id, 'Removed the picture', {});
    undoToast(store, 'Removed the picture');
  }
}
