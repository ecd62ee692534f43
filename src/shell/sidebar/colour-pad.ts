import { huePicker } from '#foundation/ui/colours.ts';
import { type Child, makeDiv } from '#foundation/ui/element.ts';

/**
 * The colours for a folder in the sidebar, with other buttons. After a choice, the row with this `record` gets the
 * focus.
 */
export function colourPad(
  record: string,
  hue: number | undefined,
  onPick: (hue: number) => void,
  more?: Child,
): HTMLElement {
  const picker = huePicker({
    value: hue,
    onPick: (picked) => {
      if (picked !== null) onPick(picked);
    },
  });
  const pad = makeDiv('side-pad', picker, more);
  pad.dataset.record = record;
  return pad;
}
