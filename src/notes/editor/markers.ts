import type { ListKind } from './lists.ts';

/** The format of a line that starts with a marker. */
export type MarkedForm = { heading: 'h1' | 'h2' | 'h3' } | { list: ListKind; start?: number };

function listMarker(marker: string): MarkedForm | undefined {
  if (/^[-*•.]$/.test(marker)) return { list: 'bulleted' };
  if (/^\[ ?\]$/.test(marker)) return { list: 'checklist' };
  const number = /^(\d{1,3})[.)]$/.exec(marker)?.[1];
  return number === undefined ? undefined : { list: 'numbered', start: Number(number) };
}

/** The format that a line gets when a space is typed after its first characters. */
export function formOfMarker(marker: string): MarkedForm | undefined {
  if (/^#{1,3}$/.test(marker)) return { heading: `h${marker.length as 1 | 2 | 3}` };
  return listMarker(marker);
}

/** Reads a plain line that looks like a list item. Returns its format and its text without the marker. */
export function readMarkedLine(line: string): { form: MarkedForm; words: string } | undefined {
  const [, marker = '', words = ''] = /^\s*(\[\s?\]|\S+)\s+(\S.*)$/s.exec(line) ?? [];
  const form = listMarker(marker.replace(/\s/, ' '));
  return form && { form, words };
}
