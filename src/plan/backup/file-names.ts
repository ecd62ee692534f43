import { cutText, foldSpaces, withoutTail } from '#foundation/text.ts';

const longestName = 80;

/** Names that stand for devices on some systems, where no file can have them. */
const reserved = /^(con|prn|aux|nul|com\d|lpt\d)$/i;

/** A name as a file or folder can have it on every system; `fallback` is for one of which nothing is left. */
export function safeFileName(name: string, fallback: string): string {
  const plain = foldSpaces(name.replace(/[\\/:*?"<>|\p{Cc}]/gu, ' ')).replace(/^[. ]+/, '');
  const short = cutText(plain, longestName);
  const [stem = ''] = short.split('.', 1);
  return reserved.test(stem) ? `${short}_` : withoutTail(short, '. ') || fallback;
}
