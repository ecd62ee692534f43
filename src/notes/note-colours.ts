import './note-colours.css';
import { namedColorPicker } from '#foundation/ui/colours.ts';
import { noteColors } from '#plan/notes/note-looks.ts';

/** A row for choosing the colour of a note. Undefined means no colour. */
export function noteColourPicker(
  value: string | undefined,
  onPick: (colour: string | undefined) => void,
): HTMLDivElement {
  return namedColorPicker(noteColors, value, (colour) => onPick(colour ?? undefined));
}
