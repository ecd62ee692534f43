/**
 * How well a text answers to what a person typed: 0 not at all, 1000 when they are equal.
 *
 * A beginning counts more than the beginning of a word, that more than any place inside, and a short text more than
 * a long one. Loose matching also finds short texts in which the letters stand apart, such as "grc" in "groceries".
 */
export function matchScore(text: string, query: string, fuzzy = true): number {
  return loweredScore(text.toLowerCase(), query.toLowerCase(), fuzzy);
}

/** The same for texts that are in lower case already. */
export function loweredScore(text: string, query: string, fuzzy = true): number {
  if (!query) return 0;
  const length = Math.min(200, text.length);
  const at = text.indexOf(query);
  if (at === 0) return text === query ? 1000 : 800 - length;
  if (at > 0) {
    const word = text.split(/[^a-z0-9]+/).findIndex((part) => part.startsWith(query));
    // A word far down a long text still counts as much as any place inside.
    return Math.max(400, word < 0 ? 0 : 600 - word) - length;
  }
  return fuzzy && query.length >= 3 && text.length <= 40 ? scoreApart(text, query) : 0;
}

function scoreApart(text: string, query: string): number {
  let at = -1;
  let gaps = 0;
  for (const letter of query) {
    const next = text.indexOf(letter, at + 1);
    if (next < 0) return 0;
    if (at >= 0) gaps += next - at - 1;
    at = next;
  }
  return Math.max(1, 120 - gaps);
}
