import './goal-photo.css';
import { releaseImage, saveImage } from '#cloud/image-store.ts';
import type { Photo } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { openPictureSheet } from '#notes/pictures/picture-sheet.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import type { PlanStore } from '#store/plan-store.ts';

function setPhoto(store: PlanStore, goalId: string, photo: Photo | null): void {
  const former = recordById(store.data.goals, goalId)?.photo;
  store.batch(photo ? 'Changed the photo' : 'Removed the photo', () => store.updateGoal(goalId, { photo }));
  releaseImage(former?.imageId);
}

/** The buttons that add, change or remove the photo of a goal. */
export function goalPhotoButtons(store: PlanStore, goal: Goal, addLabel = 'Add a photo'): HTMLElement {
  const { id, photo } = goal;
  const has = hasPhoto(photo);
  const ask = () =>
    openPictureSheet({
      heading: has ? 'Change the photo' : 'Add a photo',
      onLink: (url) => setPhoto(store, id, { url }),
      onFile: async (file) => {
        const imageId = await saveImage(file, recordById(store.data.goals, id)?.photo ?? undefined);
        if (!imageId) return;
        if (recordById(store.data.goals, id)) setPhoto(store, id, { imageId });
        else releaseImage(imageId);
      },
    });
  const remove = () => changeWithUndo(store, 'Removed the photo', () => setPhoto(store, id, null));
  return makeDiv(
    'goal-photo-acts',
    // On its own, so that it keeps the focus when "Remove" appears beside it.
    buildElement(
      'span',
      { dataset: { record: 'photo' } },
      makeButton('mini-btn', ask, has ? 'Change photo' : addLabel),
    ),
    has && makeButton('mini-btn', remove, 'Remove'),
  );
}
