import './vision-photos.css';
import { releaseImage, saveImage } from '#cloud/image-store.ts';
import type { Photo } from '#foundation/basic-types.ts';
import type { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openGlyphPicker } from '#foundation/ui/glyph-picker.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { openPictureSheet } from '#notes/pictures/picture-sheet.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { isSamePhoto, visionPhotos } from '#plan/goals/visions.ts';
import { dropIndex, moveInList } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { bindSidewaysDrag } from './sideways-drag.ts';
import { renderVisionFace } from './vision-face.ts';

/** A vision that is open in the editor. */
export interface VisionView {
  store: PlanStore;
  /** Returns the current state of the vision, or undefined if it was deleted. */
  current: () => PillarVision | undefined;
  /** The index of the photo that is shown large. It may be too high after a photo was removed. */
  shownPhoto: Signal<number>;
  /** Saves typed text, and then the given changes. */
  change: (changes: Changes<PillarVision>) => void;
}

/** Stores the photos of a vision. The first one is the main photo, which the card shows. */
function setPhotos(view: VisionView, photos: readonly Photo[], shown: number): void {
  view.shownPhoto.value = shown;
  view.change({ photos: [...photos], photo: photos[0] ?? null });
}

function addPhoto(view: VisionView): void {
  const add = (photo: Photo) => {
    const vision = view.current();
    if (!vision) {
      releaseImage(photo.imageId);
      return;
    }
    const photos = [...visionPhotos(vision), photo];
    setPhotos(view, photos, photos.length - 1);
  };
  openPictureSheet({
    heading: 'Add a photo',
    onLink: (url) => add({ url }),
    onFile: async (file) => {
      const imageId = await saveImage(file);
      if (imageId) add({ imageId });
    },
  });
}

interface ShownPhotos {
  photos: readonly Photo[];
  /** The index of the photo that is shown large. */
  shown: number;
}

const photosNow = (view: VisionView) => visionPhotos(view.current() ?? {});

/** The index that a photo has now which was drawn at `place`. If it is gone, this is the end. */
function placeNow(photos: readonly Photo[], drawn: readonly Photo[], place: number): number {
  const isIt = (photo: Photo = {}) => isSamePhoto(photo, drawn[place] ?? {});
  const at = isIt(photos[place]) ? place : photos.findIndex(isIt);
  return at < 0 ? photos.length : at;
}

function removePhoto(view: VisionView, drawn: readonly Photo[], place: number): void {
  const photos = photosNow(view);
  const at = placeNow(photos, drawn, place);
  changeWithUndo(view.store, 'Removed the photo', () =>
    setPhotos(view, photos.toSpliced(at, 1), Math.max(0, Math.min(at, photos.length - 2))),
  );
  releaseImage(photos[at]?.imageId);
}

function thumbnail(
  view: VisionView,
  vision: PillarVision,
  { photos, shown }: ShownPhotos,
  at: number,
): HTMLElement {
  const isMain = at === 0;
  const isShown = at === shown;
  const button = makeButton(
    isShown ? 'vision-thumb on' : 'vision-thumb',
    () => {
      view.shownPhoto.value = placeNow(photosNow(view), photos, at);
    },
    renderVisionFace(view.store, { ...vision, photo: photos[at] ?? null }, 'card'),
    isMain && makeSpan('vision-main', 'Main'),
  );
  button.ariaLabel = `Photo ${at + 1}${isMain ? ', main photo' : ''}. Drag to reorder.`;
  button.title = isMain ? 'Main photo. Drag to reorder.' : 'Drag to reorder. First is the main photo.';
  button.ariaPressed = String(isShown);
  return button;
}

/** The thumbnails of all photos. Pressing one shows it large, and dragging changes the order. */
function carousel(view: VisionView, vision: PillarVision, all: ShownPhotos): HTMLElement {
  const { photos, shown } = all;
  const { length } = photos;
  const step = (label: string, sign: string, by: number) => {
    const button = makeButton(
      'icon-btn vision-step',
      () => {
        view.shownPhoto.value = (shown + by + length) % length;
      },
      sign,
    );
    button.ariaLabel = label;
    return button;
  };
  const thumbnails = photos.map((_photo, at) => thumbnail(view, vision, all, at));
  thumbnails.forEach((element, from) => {
    bindSidewaysDrag(element, {
      elements: () => thumbnails,
      drop(before) {
        const now = photosNow(view);
        const at = placeNow(now, photos, from);
        const to = dropIndex(at, placeNow(now, photos, before ? thumbnails.indexOf(before) : length));
        if (now[at]) setPhotos(view, moveInList(now, now[at], to), to);
      },
    });
  });
  return makeDiv(
    'vision-carousel',
    step('Previous photo', '‹', -1),
    makeDiv('vision-thumbs', thumbnails),
    step('Next photo', '›', 1),
  );
}

function iconButtons(view: VisionView, { glyph }: PillarVision): Child {
  const pick = () => {
    let picked = glyph;
    openGlyphPicker(
      button,
      {
        value: glyph,
        onPick: (chosen) => {
          picked = chosen;
        },
      },
      () => picked !== glyph && view.change({ glyph: picked }),
    );
  };
  const button = makeButton('mini-btn', pick, glyph ? 'Change icon' : 'Use an icon');
  return [button, glyph && makeButton('mini-btn', () => view.change({ glyph: undefined }), 'Remove icon')];
}

/** The large picture of a vision, with its thumbnails and buttons. */
export function renderVisionPhotos(view: VisionView, vision: PillarVision): HTMLElement {
  const photos = visionPhotos(vision);
  const at = Math.max(0, Math.min(view.shownPhoto.value, photos.length - 1));
  const shown = photos[at];
  const face = renderVisionFace(view.store, { ...vision, photo: shown ?? null }, 'big');
  return makeDiv(
    'vision-photos',
    face ?? makeDiv('vision-face is-big is-none', 'No picture'),
    photos.length > 1 && carousel(view, vision, { photos, shown: at }),
    buildElement(
      'div',
      {
        class: 'vision-acts',
        dataset: { record: 'vision:photo', subject: shown?.imageId ?? shown?.url ?? '' },
      },
      makeButton(shown ? 'mini-btn' : 'mini-btn is-main', () => addPhoto(view), 'Add a photo'),
      shown && makeButton('mini-btn', () => removePhoto(view, photos, at), 'Remove this photo'),
      !shown && iconButtons(view, vision),
    ),
  );
}
