const letters = (count: number) =>
  Array.from({ length: count }, () => Math.floor(Math.random() * 36).toString(36)).join('');

/** Creates an id for a sketch. */
export function newSketchId(): string {
  return `sk-${Date.now().toString(36)}-${letters(5)}`;
}

/** Creates an id for a part of a sketch: "ski" for a picture, "skt" for a text box. Pasting makes many at once. */
export function newSketchPartId(kind: 'ski' | 'skt', isPasted = false): string {
  return `${kind}-${Date.now().toString(36)}${letters(isPasted ? 4 : 3)}`;
}
