/*
 * Gets picture files from a file dialog or from a drop and hands them to a callback; other types
 * of dropped files are ignored.
 */
import { hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import { isFileDrag } from '#foundation/ui/file-drops.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';

/** Lets the person choose a picture. */
export function pickImageFile(onPick: (file: File) => void): void {
  pickFiles('image/*', false, ([file]) => {
    if (file) onPick(file);
  });
}

/** Makes an element accept dropped pictures. They are handled one after the other. */
export function bindImageFileDrop(element: HTMLElement, onFile: (file: File) => Promise<void>): void {
  element.addEventListener('dragover', (event) => {
    if (!isFileDrag(event)) return;
    // Without this, the browser doesn't allow a drop here.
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
    // Copied before the first `await`, because the browser empties the drag data once the event is
    // over. If `onFile` fails for one picture, the remaining ones are skipped.
    const files = [...(event.dataTransfer?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    for (const file of files) await onFile(file);
  });
}
