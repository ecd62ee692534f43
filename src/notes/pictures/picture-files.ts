import { currentDragItem } from '#foundation/ui/drag.ts';
import { hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';

/** Lets the person choose one picture. */
export function pickImageFile(onPick: (file: File) => void): void {
  pickFiles('image/*', false, ([file]) => file && onPick(file));
}

/** Whether files from outside the application are dragged. */
export function isFileDrag({ dataTransfer }: DragEvent): boolean {
  return !currentDragItem() && Boolean(dataTransfer?.types.includes('Files'));
}

/** Lets picture files be dropped on an element; each is taken before the next, and `after` follows the last. */
export function bindImageFileDrop(
  element: HTMLElement,
  onFile: (file: File) => Promise<void>,
  after: () => void,
): void {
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
    // Otherwise the browser would open the file in place of the application.
    event.preventDefault();
    const files = [...(event.dataTransfer?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    for (const file of files) await onFile(file);
    if (files.length > 0) after();
  });
}
