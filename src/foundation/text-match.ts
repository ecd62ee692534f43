/** Latin letters that have no accent in their code, and how people without them on their keyboard write them. */
const plainLetters: Readonly<Record<string, string>> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ı: 'i',
};

/**
 * A text in the form in which it is searched: in lower case, with one space between words whatever is stored there, and
 * with Latin letters without their accents. In other scripts, the marks make other letters and stay. Quotes, which
 * phones curl, are straight, and characters that can't be seen, which come with text from websites and documents, are
 * left out.
 */
export function searchForm(text: string): string {
  const low = text.toLowerCase();
  // Most texts are plain, and a search goes through very many.
  if (!/[^ -~]| {2}/.test(low)) return low;
  return low
    .normalize('NFD')
    .replace(/([a-zæø])[\u0300-\u036f]+/g, '$1')
    .normalize('NFC')
    .replace(/[ßæœøłđı]/g, (letter) => plainLetters[letter] ?? letter)
    .replace(/[\u00ad\u200b\u200e\u200f\u2060\ufeff]/g, '')
    .replace(/\s+/g, ' ')
    .replace(/[‘’]/g, "'")
    .replace(/[“”„]/g, '"');
}

/**
 * How well a text matches what a person typed, from 0 for no match to 1000 for equal texts.
 *
 * A match at the start of the text scores higher than one at the start of a word, and that higher than one inside a
 * word. Short texts score higher than long ones. With `fuzzy`, short texts also match if they only contain the letters
 * in this order, such as "groceries" for "grc".
 */
export function matchScore(text: string, query: string, fuzzy = true): number {
  return loweredScore(text.toLowerCase(), query.toLowerCase(), fuzzy);
}

/** Like `matchScore`, for texts that are already in lower case. */
export function loweredScore(text: string, query: string, fuzzy = true): number {
  if (!query) return 0;
  const length = Math.min(200, text.length);
  const at = text.indexOf(query);
  if (at === 0) return text === query ? 1000 : 800 - length;
  if (at > 0) {
    const word = wordBegunBy(text, query, at);
    // A match at the start of a late word in a long text still scores at least as high as one inside a word.
    return Math.max(400, word < 0 ? 0 : 600 - word) - length;
  }
  return fuzzy && query.length >= 3 && text.length <= 40 ? scoreApart(text, query) : 0;
}

const isInWord = (code: number): boolean => (code >= 97 && code <= 122) || (code >= 48 && code <= 57);

/**
 * The number of the first word that starts with the query, or -1. `first` is where the query first occurs in the text.
 */
function wordBegunBy(text: string, query: string, first: number): number {
  let at = first;
  while (at > 0 && isInWord(text.charCodeAt(at - 1))) at = text.indexOf(query, at + 1);
  if (at < 0 || /[^a-z0-9]/.test(query)) return -1;
  let word = 0;
  // A word starts at each word character that follows another kind of character.
  for (let place = 1; place <= at; place++) {
    if (isInWord(text.charCodeAt(place)) && !isInWord(text.charCodeAt(place - 1))) word++;
  }
  return word;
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
