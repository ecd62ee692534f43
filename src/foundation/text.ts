/** The beginning of a text, at most `length` code units long; a character is never cut in two. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text;
  const last = text.charCodeAt(length - 1);
  const splitsPair = last >= 0xd800 && last <= 0xdbff;
  return text.slice(0, splitsPair ? length - 1 : length);
}

/** The whole signs at the beginning of a text that fit into `length` code units, joined emoji included. */
export function cutGraphemes(text: string, length: number): string {
  if (text.length <= length) return text;
  let end = 0;
  for (const { index, segment } of new Intl.Segmenter('en').segment(text)) {
    if (index + segment.length > length) break;
    end = index + segment.length;
  }
  return text.slice(0, end);
}

/** The first character of a text, or nothing. */
export function firstCharacter(text: string): string {
  return String.fromCodePoint(...[text.codePointAt(0)].filter((code) => code !== undefined));
}

/** A text with a capital at its beginning. */
export function withCapital(text: string): string {
  return text.slice(0, 1).toUpperCase() + text.slice(1);
}

/** A text without white space at its ends and with single blanks inside. */
export function foldSpaces(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

/** A text without the given signs at its end, in a time that grows with its length alone. */
export function withoutTail(text: string, signs: string): string {
  let end = text.length;
  while (end > 0 && signs.includes(text[end - 1] ?? '')) end--;
  return text.slice(0, end);
}

/** Whether two names read the same: spaces folded, case ignored. */
export function sameName(one: string, other: string): boolean {
  return foldSpaces(one).toLowerCase() === foldSpaces(other).toLowerCase();
}

/** A number of things in words: "1 task", "2 tasks". */
export function plural(count: number, word: string, words = `${word}s`): string {
  return `${count} ${count === 1 ? word : words}`;
}

/** Whether a text has the form of an e-mail address. */
export function isEmailAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(text.trim());
}
