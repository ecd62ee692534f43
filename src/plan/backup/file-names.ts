import { cutText, foldSpaces, withoutTail } from '#foundation/text.ts';

const longestName = 80;

/** Names that stand for devices on some systems, which don't allow files with these names. */
const reserved = /^(con|prn|aux|nul|com\d|lpt\d)$/i;

/** Turns a name into one that a file or folder can have on every system. If nothing is left of it, it is `fallback`. */
export function safeFileName(name: string, fallback: string): string {
  const plain = foldSpaces(name.replace(/[\\/:*?"<>|\p{Cc}]/gu, ' ')).replace(/^[. ]+/, '');
  const short = cutText(plain, longestName);
  const [stem = ''] = short.split('.', 1);
  return reserved.test(stem) ? `${short}_` : withoutTail(short, '. ') || fallback;
}
