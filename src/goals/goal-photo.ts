import './goal-photo.css';
import { releaseImage, saveImage } from '#cloud/image-store.ts';
import type { Photo } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openPictureSheet } from '#notes/pictures/picture-sheet.ts';
import { pictureElement, showStoredImage } from '#notes/pictures/stored-image.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A photo of the plan, a stored one or one on the web; nothing is shown of one that can't be had here. */
export function photoElement({ url, imageId }: Photo, alt: string): HTMLImageElement {
  const image = pictureElement(alt);
  const hide = () => {
    image.hidden = true;
  };
  image.addEventListener('error', hide);
  if (url) image.src = url;
  else if (imageId) showStoredImage(image, imageId, hide);
  else hide();
  return image;
}

/** Whether there is a photo to show. */
export function hasPhoto(photo: Photo | null | undefined): photo is Photo {
  return Boolean(photo?.url || photo?.imageId);
}

function setPhoto(store: PlanStore, goalId: string, photo: Photo | null, redraw: () => void): void {
  const former = recordById(store.data.goals, goalId)?.photo;
  store.batch(photo ? 'Changed the photo' : 'Removed the photo', () => store.updateGoal(goalId, { photo }));
  releaseImage(former?.imageId);
  redraw();
}

/** The ways to give a goal a photo, to change it and to take it off. */
export function goalPhotoButtons(
  store: PlanStore,
  goal: Goal,
  redraw: () => void,
  addLabel = 'Add a photo',
): HTMLElement {
  const { id, photo } = goal;
  const has = hasPhoto(photo);
  const ask = () =>
    openPictureSheet({
      heading: has ? 'Change the photo' : 'Add a photo',
      onLink: (url) => setPhoto(store, id, { url }, redraw),
      onFile: async (file) => {
        const imageId = await saveImage(file);
        if (!imageId) return;
        if (recordById(store.data.goals, id)) setPhoto(store, id, { imageId }, redraw);
        else releaseImage(imageId);
      },
    });
  return makeDiv(
    'goal-photo-acts',
    makeButton('mini-btn', ask, has ? 'Change photo' : addLabel),
    has && makeButton('mini-btn', () => setPhoto(store, id, null, redraw), 'Remove'),
  );
}
