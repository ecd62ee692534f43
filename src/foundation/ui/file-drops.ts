import { currentDragItem } from './drag.ts';

/** Whether files from outside the application are being dragged. */
export function isFileDrag({ dataTransfer }: DragEvent): boolean {
  return !currentDragItem() && Boolean(dataTransfer?.types.includes('Files'));
}

/** Makes files that are dropped where nothing takes them do nothing. Browsers would open them in place of the page. */
export function ignoreStrayFiles(): void {
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented || !isFileDrag(event)) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
}
