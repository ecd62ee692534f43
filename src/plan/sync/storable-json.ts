// The backend's database refuses a text with a NUL character or with half of a character pair in it. One such text,
// pasted somewhere, would keep the whole plan from being saved to the account.

const unstorable = /\\u(?:0000|d[89a-f][0-9a-f]{2})/;
// Every escape is matched, so that a backslash that somebody typed before "u0000" is not mistaken for one.
const escapes = /\\(?:u[0-9a-f]{4}|.)/g;

/** A value as JSON that the backend can store. */
export const storableJson = (value: unknown): string => storableText(JSON.stringify(value));

/** A text of JSON without what the backend can't store. */
export function storableText(text: string): string {
  if (!unstorable.test(text)) return text;
  return text.replace(escapes, (written) => {
    if (written === '\\u0000') return '';
    return unstorable.test(written) ? '\ufffd' : written;
  });
}
