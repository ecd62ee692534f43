/** The position of a drag over an element, as a part of its width and height. */
interface Place {
  x?: number;
  y?: number;
}

/** Returns whether something has accepted the event. */
function tell(
  type: string,
  target: Element,
  { x = 0.5, y = 0.5 }: Place,
  dataTransfer: DataTransfer,
): boolean {
  const { left, top, width, height } = target.getBoundingClientRect();
  const point = { clientX: left + width * x, clientY: top + height * y };
  return !target.dispatchEvent(
    new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer, ...point }),
  );
}

/** Picks something up and holds it over a place. Returns a function that lets it go there. */
export function dragOver(source: Element, target: Element, place: Place = {}): () => void {
  const data = new DataTransfer();
  tell('dragstart', source, {}, data);
  // The page removes the picture of it in the next frame, which can take long.
  document.querySelector('.drag-lift')?.remove();
  const isTaken = tell('dragover', target, place, data);
  return () => {
    // As in a browser, what isn't accepted can't be dropped.
    tell(isTaken ? 'drop' : 'dragleave', target, place, data);
    tell('dragend', source, {}, data);
  };
}

/** Whether a place is marked where something that is being dragged would land. */
export function isPlaceLit(): boolean {
  return document.querySelector('.drop-gap, .drop-on, .takes-drop') !== null;
}

/** Drags something to a place and lets it go there. Returns whether that place was marked before. */
export function drag(source: Element, target: Element, place?: Place): boolean {
  const letGo = dragOver(source, target, place);
  const isLit = isPlaceLit();
  letGo();
  return isLit;
}
