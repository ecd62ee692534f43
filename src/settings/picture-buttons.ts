import { releaseImage, saveImage } from '#cloud/image-store.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { pickImageFile } from '#notes/pictures/picture-files.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The buttons that add, change or remove the person's picture. */
export function renderPictureButtons(store: PlanStore): HTMLElement {
  const current = store.data.settings.avatarImageId;
  const show = (id: string | null) => {
    store.updateSettings({ avatarImageId: id });
  };
  const pick = () =>
    pickImageFile(async (file) => {
      const before = store.data.settings.avatarImageId;
      const id = await saveImage(file, { imageId: before });
      if (!id) return;
      releaseImage(before);
      show(id);
    });
  const remove = () => {
    releaseImage(current);
    show(null);
    actionToast('Picture removed', 'Undo', () => show(current ?? null));
  };
  const buttons = makeDiv(
    'gs-actions',
    makeButton('mini-btn', pick, current ? 'Change picture' : 'Upload picture'),
    current && makeButton('mini-btn', remove, 'Remove'),
  );
  buttons.dataset.record = 'setting:picture';
  return buttons;
}
