import { hueColor } from '#foundation/hue-colours.ts';
import { swatchRow } from './choices.ts';

/** The hues that items of the plan can have, in the order in which they are offered. */
export const paletteHues: readonly { hue: number; name: string }[] = [
  { hue: 190, name: 'Teal' },
  { hue: 160, name: 'Sea green' },
  { hue: 130, name: 'Green' },
  { hue: 95, name: 'Lime' },
  { hue: 60, name: 'Yellow' },
  { hue: 35, name: 'Orange' },
  { hue: 10, name: 'Red' },
  { hue: 340, name: 'Pink' },
  { hue: 310, name: 'Magenta' },
  { hue: 275, name: 'Purple' },
  { hue: 245, name: 'Indigo' },
  { hue: 215, name: 'Blue' },
];

/** The hue of the palette that is nearest on the colour wheel. If two are equally near, it is the first. */
export function nearestPaletteHue(hue: number): number {
  const distance = (other: number) => {
    const apart = Math.abs(hue - other) % 360;
    return Math.min(apart, 360 - apart);
  };
  return paletteHues
    .map((colour) => colour.hue)
    .reduce((best, other) => (distance(other) < distance(best) ? other : best));
}

/** A row of the palette's colours. With `inherit`, it starts with an option of this name for no colour. */
export function huePicker(options: {
  value: number | null | undefined;
  onPick: (hue: number | null) => void;
  inherit?: string | undefined;
}): HTMLDivElement {
  const { value, onPick, inherit } = options;
  return swatchRow({
    options: paletteHues.map(({ hue, name }) => ({ id: String(hue), label: name, color: hueColor(hue) })),
    value: value === null || value === undefined ? undefined : String(nearestPaletteHue(value)),
    none: inherit,
    onPick: (id) => onPick(id === null ? null : Number(id)),
  });
}

/** A row of named colours. The style class of each is `nc-` and its id. */
export function namedColorPicker(
  colours: readonly { id: string; label: string }[],
  value: string | null | undefined,
  onPick: (id: string | null) => void,
): HTMLDivElement {
  return swatchRow({
    options: colours.map(({ id, label }) => ({ id, label, color: 'var(--nc)', cls: `nc-${id}` })),
    value,
    none: 'No color',
    onPick,
  });
}
