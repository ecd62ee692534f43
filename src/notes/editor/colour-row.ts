import { swatchRow } from '#foundation/ui/choices.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { noColour } from './tidy.ts';
import type { WrittenText } from './written-text.ts';

const textColours = [
  { id: '#6b7280', label: 'Gray' },
  { id: '#2563eb', label: 'Blue' },
  { id: '#16a34a', label: 'Green' },
  { id: '#ea580c', label: 'Orange' },
  { id: '#dc2626', label: 'Red' },
  { id: '#7c3aed', label: 'Purple' },
];

/** The highlight colour of the keyboard shortcut. */
export const yellowHighlight = '#fff3a8';

const highlights = [
  { id: yellowHighlight, label: 'Yellow highlight' },
  { id: '#ffd9d9', label: 'Pink highlight' },
  { id: '#d6f0dc', label: 'Green highlight' },
  { id: '#d7e4ff', label: 'Blue highlight' },
  { id: '#ead9ff', label: 'Purple highlight' },
];

const painted = (colours: readonly { id: string; label: string }[]) =>
  colours.map((colour) => ({ ...colour, color: colour.id }));

/** Removes the text colour or the highlight from the selected text. */
function clearRichColour(text: WrittenText, command: 'foreColor' | 'hiliteColor'): void {
  // This colour isn't one of the known ones, so it is removed when the text is tidied.
  text.command(command, noColour);
}

/** Opens the row with text colours and highlights. */
export function openRichColourPop(
  text: WrittenText,
  current: string | null,
  onPick: (colour: string | null | undefined) => void,
): HTMLElement[] {
  const words = swatchRow({
    name: 'Text color',
    options: painted(textColours),
    value: current,
    none: 'Default color',
    onPick: (colour) => {
      onPick(colour);
      if (colour) text.command('foreColor', colour);
      else clearRichColour(text, 'foreColor');
    },
  });
  const behind = swatchRow({
    name: 'Highlight',
    options: painted(highlights),
    value: '',
    none: 'No highlight',
    onPick: (colour) => {
      onPick(undefined);
      if (colour) text.command('hiliteColor', colour);
      else clearRichColour(text, 'hiliteColor');
    },
  });
  return [
    makeDiv('rich-colours', makeSpan('rich-row-name', 'Text'), words),
    makeDiv('rich-colours', makeSpan('rich-row-name', 'Highlight'), behind),
  ];
}
