/** Details of how somebody uses a pointer. */
interface PointerMore {
  /** Tells several fingers apart. */
  id?: number;
  /** The buttons that are held; 2 is the one on the side of a pen. */
  buttons?: number;
  /** The width of the touch, in pixels. */
  width?: number;
}

type PointerKind = 'pen' | 'touch' | 'mouse';
type StagePlace = readonly [x: number, y: number, pressure?: number];

function tell(
  on: Element,
  type: string,
  kind: PointerKind,
  [x, y, pressure = 0.5]: StagePlace,
  more: PointerMore,
): void {
  const { left, top } = on.getBoundingClientRect();
  const { id = 1, buttons = 1, width = 1 } = more;
  on.dispatchEvent(
    new PointerEvent(type, {
      pointerId: id,
      isPrimary: id === 1,
      pointerType: kind,
      clientX: left + x,
      clientY: top + y,
      pressure,
      width,
      height: width,
      button: type === 'pointermove' ? -1 : 0,
      buttons: type === 'pointerup' ? 0 : buttons,
      bubbles: true,
      cancelable: true,
    }),
  );
}

/**
 * Puts a pointer down and moves it along places, given relative to the corner of the element. Returns functions that go
 * on with it, and lift it.
 */
export function holdPointer(
  on: Element,
  kind: PointerKind,
  places: readonly StagePlace[],
  more: PointerMore = {},
): { move(...places: StagePlace[]): void; turn(buttons: number, place: StagePlace): void; lift(): void } {
  const [first, ...others] = places;
  if (!first) throw new Error('Say where the pointer begins.');
  let last = first;
  const move = (...places: StagePlace[]) => {
    for (const place of places) {
      last = place;
      tell(on, 'pointermove', kind, place, more);
    }
  };
  tell(on, 'pointerdown', kind, first, more);
  move(...others);
  return {
    move,
    turn: (buttons, place) => tell(on, 'pointermove', kind, place, { ...more, buttons }),
    lift: () => tell(on, 'pointerup', kind, last, more),
  };
}

/** Draws a line in one go. */
export function drawLine(
  on: Element,
  kind: PointerKind,
  places: readonly StagePlace[],
  more?: PointerMore,
): void {
  holdPointer(on, kind, places, more).lift();
}
