import { hueTone } from '#foundation/hue-colours.ts';
import { buildSvg } from '#foundation/ui/icons.ts';

const outlines = {
  closed:
    'M3 7a2.5 2.5 0 0 1 2.5-2.5h3.6a2 2 0 0 1 1.5.7l1.2 1.4h6.7A2.5 2.5 0 0 1 21 9.1v7.9a2.5 2.5 0 0 1-2.5 2.5h-13A2.5 2.5 0 0 1 3 17z',
  open: 'M3 7a2.5 2.5 0 0 1 2.5-2.5h3.4a2 2 0 0 1 1.5.7l1.2 1.4h5.9A2.5 2.5 0 0 1 20 9H8.3a2.6 2.6 0 0 0-2.5 1.8L3.4 18.3A2.5 2.5 0 0 1 3 17zM8.4 10.5h12.2a1.4 1.4 0 0 1 1.3 1.8l-1.7 5.4a2.6 2.6 0 0 1-2.5 1.8H5.2a1.1 1.1 0 0 1-1-1.4l2.3-6.3a2 2 0 0 1 1.9-1.3z',
};

export function folderIcon(color: string, isOpen: boolean): SVGSVGElement {
  const icon = buildSvg('svg', {
    viewBox: '0 0 24 24',
    width: 16,
    height: 16,
    fill: color,
    'aria-hidden': true,
  });
  icon.append(buildSvg('path', { d: isOpen ? outlines.open : outlines.closed }));
  return icon;
}

/** The colour of a folder in the sidebar. */
export function folderColor({ hue }: { hue?: number | undefined }): string {
  return hueTone(hue ?? 214, '58% 48%');
}
