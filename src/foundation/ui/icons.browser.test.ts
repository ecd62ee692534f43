import { expect, test } from 'vitest';
import { buildIcon, iconPaths } from './icons.ts';

test('every icon is drawn within its box, and is large enough to match the others', () => {
  const odd = Object.entries(iconPaths).filter(([, path]) => {
    const icon = buildIcon(path);
    document.body.append(icon);
    const { x, y, width, height } = (icon.firstElementChild as SVGPathElement).getBBox();
    icon.remove();
    return x < 2 || y < 2 || x + width > 22.5 || y + height > 22.5 || Math.max(width, height) < 12;
  });
  expect(odd).toEqual([]);
});

test('an icon takes its size and the colour of its text, and is hidden from screen readers', () => {
  const icon = buildIcon(iconPaths.check, 11);
  expect([icon.getAttribute('width'), icon.getAttribute('stroke'), icon.ariaHidden]).toEqual([
    '11',
    'currentColor',
    'true',
  ]);
});
