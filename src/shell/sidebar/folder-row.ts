import { buildElement } from '#foundation/ui/element.ts';
import { folderColor, folderIcon } from './folder-icon.ts';

/** The icon of a folder. Pressing it opens or closes the folder, and a right click shows the colours. */
export function folderIconButton(
  folder: { name: string; hue?: number | undefined },
  isOpen: boolean,
  title: string,
  onFlip: () => void,
  onTint: () => void,
): HTMLButtonElement {
  return buildElement(
    'button',
    {
      class: 'side-icon',
      type: 'button',
      title,
      'aria-label': `${isOpen ? 'Close' : 'Open'} ${folder.name}`,
      'aria-expanded': String(isOpen),
      onClick: onFlip,
      onContextMenu: (event) => {
        event.preventDefault();
        onTint();
      },
    },
    folderIcon(folderColor(folder), isOpen),
  );
}
