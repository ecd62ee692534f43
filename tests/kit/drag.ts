/** The position of a drag over an element, as a part of its width and height. */
interface Place {
  x?: number;
  y?: number;
}

function tell(type: string, target: Element, { x = 0.5, y = 0.5 }: Place, dataTransfer: DataTransfer): void {
  const { left, top, width, height } = target.getBoundingClientRect();
  const point = { clientX: left + width * x, clientY: top + height * y };
  target.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer, ...point }));
}

/** Picks something up and holds it over a place. Returns a function that drops it there. */
export function dragOver(source: Element, target: Element, place: Place = {}): () => void {
  const data = new DataTransfer();
  tell('dragstart', source, {}, data);
  tell('dragover', target, place, data);
  return () => {
    tell('drop', target, place, data);
    tell('dragend', source, {}, data);
  };
}

/** Drags something to a place and drops it there. */
export function drag(source: Element, target: Element, place?: Place): void {
  dragOver(source, target, place)();
}
