import './item-tick.css';
import { buildElement } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeMissMark, makeTickMark } from '#tasks/row/tick-marks.ts';

const stopHere = (event: Event) => event.stopPropagation();

/** The checkbox of a task or habit on the calendar. Pressing it neither opens nor drags the item around it. */
export function itemTick(
  state: 'off' | 'on' | 'missed',
  label: string,
  onPress: () => void,
): HTMLButtonElement {
  return buildElement(
    'button',
    {
      class: state === 'off' ? 'item-tick' : `item-tick ${state === 'on' ? 'on' : 'is-missed'}`,
      type: 'button',
      title: label,
      'aria-label': label,
      onClick: (event) => {
        event.stopPropagation();
        onPress();
        // If the item was done already, such as by its tick in a list below, this shows it.
        drawNow();
      },
      onPointerDown: stopHere,
      onMouseDown: stopHere,
      onTouchStart: stopHere,
    },
    state === 'on' && makeTickMark(),
    state === 'missed' && makeMissMark(),
  );
}
