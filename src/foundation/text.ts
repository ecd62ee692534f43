/** The start of a text, at most `length` code units long. It is never cut within a character. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text;
  const last = text.charCodeAt(length - 1);
  const splitsPair = last >= 0xd800 && last <= 0xdbff;
  return text.slice(0, splitsPair ? length - 1 : length);
}

/**
 * As many whole characters from the start of a text as fit into `length` code units. Joined emoji count as one
 * character.
 */
export function cutGraphemes(text: string, length: number): string {
  if (text.length <= length) return text;
  let end = 0;
  for (const { index, segment } of new Intl.Segmenter('en').segment(text)) {
    if (index + segment.length > length) break;
    end = index + segment.length;
  }
  return text.slice(0, end);
}

/** The first character of a text, or an empty text. */
export function firstCharacter(text: string): string {
  return String.fromCodePoint(...[text.codePointAt(0)].filter((code) => code !== undefined));
}

/** The text with its first letter in upper case. */
export function withCapital(text: string): string {
  return text.slice(0, 1).toUpperCase() + text.slice(1);
}

/** Removes white space from both ends of a text, and replaces it by single spaces within. */
export function foldSpaces(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

/**
 * Removes any of the given characters from the end of a text. A regular expression could take very long for this on
 * some texts.
 */
export function withoutTail(text: string, signs: string): string {
  let end = text.length;
  while (end > 0 && signs.includes(text[end - 1] ?? '')) end--;
  return text.slice(0, end);
}

/** Whether two names are equal, apart from case and extra spaces. */
export function sameName(one: string, other: string): boolean {
  return foldSpaces(one).toLowerCase() === foldSpaces(other).toLowerCase();
}

/** A count with its word: "1 task", "2 tasks". */
export function plural(count: number, word: string, words = `${word}s`): string {
  return `${count} ${count === 1 ? word : words}`;
}

/** A number with its unit, if it has one: "5 km". */
export function withUnit(value: number, unit?: string): string {
  return unit ? `${value} ${unit}` : String(value);
}

/** Whether a text looks like an e-mail address. */
export function isEmailAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(text.trim());
}
