/** What the proposals of an answer begin with; the other one is from before the application had its name. */
const marker = '<<<ORVANE';
const formerMarker = '<<<VINDLE';

/** What of an answer can be shown while the rest of it is on its way: its proposals are not for reading. */
export function visibleStreamText(partial: string): string {
  const text = partial.replace(formerMarker, marker);
  const at = text.indexOf(marker);
  if (at >= 0) return text.slice(0, at).trim();
  const lengths = Array.from({ length: marker.length - 1 }, (_, index) => marker.length - 1 - index);
  const begun = lengths.find((length) => text.endsWith(marker.slice(0, length))) ?? 0;
  return text.slice(0, text.length - begun).trim();
}
