import { releaseImage, saveImage } from '#cloud/image-store.ts';
import { pictureSize } from '#foundation/ui/picture-size.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { pickImageFile } from '#notes/pictures/picture-files.ts';
import { unshowable } from '#notes/pictures/stored-image.ts';
import { newSketchPartId } from '#notes/sketch/sketch-ids.ts';
import type { SketchPicture } from '#plan/document/sketch-types.ts';
import { type Box, boxHolds } from '#plan/notes/sketch/bounds.ts';
import { pictureSides, sketchPicturesMax, within } from '#plan/notes/sketch/limits.ts';
import { sketchPageSize } from '#plan/notes/sketch/pages.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { beginDrag, grip, type SketchGesture } from './sketch-gesture.ts';

const usualRatio = 0.75;
const leastWidth = 30;

/** A corner of a box. */
interface Corner {
  isLeft: boolean;
  isTop: boolean;
}

const corners: readonly Corner[] = [
  { isLeft: true, isTop: true },
  { isLeft: false, isTop: true },
  { isLeft: true, isTop: false },
  { isLeft: false, isTop: false },
];

/** The selected picture. */
export function pickedPicture({ sketch, pictureId }: SketchDesk): SketchPicture | undefined {
  return sketch.imgs?.find(({ id }) => id === pictureId);
}

function changePicture(
  desk: SketchDesk,
  id: string,
  change: (picture: SketchPicture) => SketchPicture,
): void {
  desk.put({ imgs: desk.sketch.imgs?.map((picture) => (picture.id === id ? change(picture) : picture)) });
}

/**
 * The new box of a picture whose corner was dragged sideways. It keeps its proportions, and the opposite corner stays
 * in place.
 */
function sized({ x, y, w, h }: SketchPicture, { isLeft, isTop }: Corner, dx: number) {
  const width = within({ ...pictureSides, least: leastWidth }, isLeft ? w - dx : w + dx);
  const height = within(pictureSides, (width * h) / Math.max(1, w));
  return {
    x: Math.round(isLeft ? x + w - width : x),
    y: Math.round(isTop ? y + h - height : y),
    w: Math.round(width),
    h: Math.round(height),
  };
}

/** Whether a press is on a corner of a box. */
function isOnCorner(press: Place, { x, y, w, h }: Box, { isLeft, isTop }: Corner, reach: number): boolean {
  const [across, down] = [press.x - (isLeft ? x : x + w), press.y - (isTop ? y : y + h)];
  return Math.abs(across) <= reach && Math.abs(down) <= reach;
}

/** Starts using the picture tool: selects the pressed picture, and moves it or resizes it by its corner. */
export function beginPicture(desk: SketchDesk, start: Place): SketchGesture | undefined {
  const reach = grip / desk.view.zoom;
  const before = pickedPicture(desk);
  const corner = before && corners.find((each) => isOnCorner(start, before, each, reach));
  const picture = corner ? before : desk.sketch.imgs?.findLast((each) => boxHolds(each, start));
  desk.pictureId = picture?.id;
  desk.toolsChanged();
  if (!picture) return undefined;

  return beginDrag(desk, start, (dx, dy) => {
    const box = corner
      ? sized(picture, corner, dx)
      : { x: Math.round(picture.x + dx), y: Math.round(picture.y + dy) };
    changePicture(desk, picture.id, (now) => ({ ...now, ...box }));
  });
}

/** Moves the selected picture in front of the strokes and of the other pictures, or behind them. */
export function bringPicture(desk: SketchDesk, toFront: boolean): void {
  const picture = pickedPicture(desk);
  const { imgs = [] } = desk.sketch;
  if (!picture || (imgs.at(toFront ? -1 : 0) === picture && Boolean(picture.front) === toFront)) return;
  desk.step();
  const { front: _, ...moved } = picture;
  const others = imgs.filter((other) => other !== picture);
  desk.put({ imgs: toFront ? [...others, { ...moved, front: true }] : [moved, ...others] });
  desk.toolsChanged();
}

/** Deletes the selected picture from the sketch. Its file is kept for undo and for copies. */
export function deletePicture(desk: SketchDesk): void {
  const picture = pickedPicture(desk);
  if (!picture) return;
  desk.step();
  desk.put({ imgs: desk.sketch.imgs?.filter((other) => other !== picture) });
  desk.pictureId = undefined;
  desk.toolsChanged();
}

/** Removes a picture that the account has refused from the sketch. Returns whether it was there. */
export function takeOutPicture(desk: SketchDesk, imageId: string): boolean {
  const { imgs = [] } = desk.sketch;
  const left = imgs.filter((picture) => picture.imageId !== imageId);
  if (left.length === imgs.length) return false;
  desk.put({ imgs: left });
  desk.toolsChanged();
  return true;
}

/** Adds a picture from a file to the sketch, in the middle of the view. */
async function addPictureFile(desk: SketchDesk, file: File): Promise<void> {
  const [imageId, size] = await Promise.all([saveImage(file), pictureSize(file)]);
  if (!imageId) return;
  // Other pictures may have been added in the meantime.
  if (!hasRoom(desk)) {
    releaseImage(imageId);
    return;
  }
  if (!size) showPlainToast(unshowable);
  const { width = 0, height = 0 } = size ?? {};
  const ratio = height / Math.max(1, width) || usualRatio;
  const { sketch, view } = desk;
  const { pw, ph } = sketchPageSize(sketch);
  const tallest = 0.6 * ph;
  const isTall = (pw / 2) * ratio > tallest;
  const w = within(pictureSides, Math.round(isTall ? tallest / ratio : pw / 2));
  const h = within(pictureSides, Math.round(isTall ? tallest : (pw / 2) * ratio));
  const { x, y } = view.centre;
  const inside = (length: number, side: number, centre: number) =>
    Math.round(Math.max(0, Math.min(length - side, centre - side / 2)));
  const picture = {
    id: newSketchPartId('ski'),
    imageId,
    x: inside(sketch.w, w, x),
    y: inside(sketch.h, h, y),
    w,
    h,
  };
  desk.take('img');
  desk.step();
  desk.put({ imgs: [...(desk.sketch.imgs ?? []), picture] });
  desk.pictureId = picture.id;
  desk.toolsChanged();
}

/** Whether another picture can be added. If not, the person is told. */
function hasRoom({ sketch }: SketchDesk): boolean {
  const isFull = (sketch.imgs?.length ?? 0) >= sketchPicturesMax;
  if (isFull) showPlainToast(`A sketch holds up to ${sketchPicturesMax} pictures`);
  return !isFull;
}

/** Lets the person choose a picture for the sketch, if there is room for another one. */
export function choosePicture(desk: SketchDesk): void {
  if (!hasRoom(desk)) return;
  pickImageFile((file) => {
    const coming = Promise.all([desk.coming, addPictureFile(desk, file)]).then(() => {
      if (desk.coming === coming) desk.coming = undefined;
    });
    desk.coming = coming;
  });
}
