import { huePicker } from '#foundation/ui/colours.ts';
import { type Child, makeDiv } from '#foundation/ui/element.ts';

/** The colours for a folder of the sidebar, with what else may stand among them. */
export function colourPad(hue: number | undefined, onPick: (hue: number) => void, more?: Child): HTMLElement {
  const picker = huePicker({
    value: hue,
    onPick: (picked) => {
      if (picked !== null) onPick(picked);
    },
  });
  return makeDiv('side-pad', picker, more);
}
