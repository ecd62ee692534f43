import { hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import { isFileDrag } from '#foundation/ui/file-drops.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';

interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/**
 * The size of a picture. Undefined if this browser can't draw it: some phones use formats that other devices don't
 * support. The picture isn't decoded, which would take a second for a large photo.
 */
function sizeOf(file: File): Promise<PictureSize | undefined> {
  const picture = new Image();
  const size = new Promise<PictureSize | undefined>((resolve) => {
    picture.onload = () => resolve({ width: picture.naturalWidth, height: picture.naturalHeight });
    picture.onerror = () => resolve(undefined);
  });
  picture.src = URL.createObjectURL(file);
  return size.finally(() => URL.revokeObjectURL(picture.src));
}

/** Passes a chosen picture on if this browser can draw it. Otherwise the person is told. */
export async function acceptPicture(
  file: File,
  onFile: (file: File, size: PictureSize) => void | Promise<void>,
): Promise<void> {
  const size = await sizeOf(file);
  if (size) await onFile(file, size);
  else showPlainToast('This browser can’t show that picture. Try a JPEG or a PNG.');
}

/** Lets the person choose a picture. */
export function pickImageFile(onPick: (file: File) => void): void {
  pickFiles('image/*', false, ([file]) => {
    if (file) void acceptPicture(file, onPick);
  });
}

/** Makes an element accept dropped pictures. They are handled one after the other. */
export function bindImageFileDrop(element: HTMLElement, onFile: (file: File) => Promise<void>): void {
  element.addEventListener('dragover', (event) => {
    if (!isFileDrag(event)) return;
    event.preventDefault();
    element.classList.add('drop-on');
  });
  element.addEventListener('dragleave', (event) => {
    if (isFileDrag(event) && hasPointerLeft(element, event)) element.classList.remove('drop-on');
  });
  element.addEventListener('drop', async (event) => {
    if (!isFileDrag(event)) return;
    element.classList.remove('drop-on');
    event.preventDefault();
    const files = [...(event.dataTransfer?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    for (const file of files) await acceptPicture(file, onFile);
  });
}
