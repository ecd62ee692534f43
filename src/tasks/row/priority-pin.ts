import './priority-pin.css';
import { buildElement, type Child } from '#foundation/ui/element.ts';
import { buildIcon, pinIconPath } from '#foundation/ui/icons.ts';
import type { PlanStore } from '#store/plan-store.ts';

const stopHere = (event: Event) => event.stopPropagation();

/** The icon of a Priority Pin that can be pressed. */
export const pinIcon = (): SVGSVGElement => buildIcon(pinIconPath, 17);

/**
 * The Priority Pin as a button, for code that stores the pin elsewhere than on a task or a note. Pressing it doesn't
 * open, drag or select the row.
 */
export function priorityPinToggle(
  on: boolean,
  onPress: () => void,
  icon: Child = pinIcon(),
): HTMLButtonElement {
  const says = on ? 'Priority Pin. Press to remove it.' : 'Add a Priority Pin';
  return buildElement(
    'button',
    {
      class: on ? 'prio-star on' : 'prio-star',
      type: 'button',
      title: says,
      'aria-label': says,
      'aria-pressed': String(on),
      onClick: (event) => {
        event.stopPropagation();
        onPress();
      },
      onMouseDown: stopHere,
      onPointerDown: stopHere,
      // In a draggable row, its buttons could be dragged as well.
      onDragStart: (event) => {
        event.preventDefault();
        event.stopPropagation();
      },
    },
    icon,
  );
}

/** The Priority Pin of a task or a note. */
export function priorityPinButton(
  store: PlanStore,
  kind: 'task' | 'note',
  id: string,
  on: boolean,
  icon?: Child,
): HTMLButtonElement {
  return priorityPinToggle(on, () => store.setStarred(kind, id, !on), icon);
}
