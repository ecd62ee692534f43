import { afterAll, beforeAll, describe, expect, inject, test } from 'vitest';
import { Writer } from '../kit/engines/writer.ts';

let writer: Writer;
beforeAll(async () => {
  writer = await Writer.sitDown(inject('engine'), inject('address'));
});
afterAll(() => writer.leave());

// The text with the caret or the selection, what is pressed, and what is stored then.
const cases: Readonly<Record<string, [start: string, presses: string, stored: string][]>> = {
  formats: [
    ['<p>Oat [milk] now</p>', '{ctrl+b}', '<p>Oat <b>milk</b> now</p>'],
    ['<p>Oat <s>[milk]</s> now</p>', '(Strikethrough)', '<p>Oat milk now</p>'],
    ['<p>|</p>', 'Oat {ctrl+i}milk{ctrl+i} now', '<p>Oat <i>milk</i> now</p>'],
  ],
  Enter: [
    ['<h1>Milk|</h1>', '{Return}Tea', '<h1>Milk</h1><p>Tea</p>'],
    ['<blockquote>Milk|</blockquote>', '{Return}{Return}Tea', '<blockquote>Milk</blockquote><p>Tea</p>'],
    [
      '<ul><li>a|<ul><li>b</li></ul></li></ul>',
      '{Return}c',
      '<ul><li>a</li><li>c<ul><li>b</li></ul></li></ul>',
    ],
  ],
  'Backspace and Delete': [
    ['<h2>Milk</h2><p>|Tea</p>', '{BackSpace}, ', '<h2>Milk, Tea</h2>'],
    ['<p>Milk|</p><hr><p>Tea</p>', '{Delete}', '<p>Milk</p><p>Tea</p>'],
    ['<ul><li>a</li><li>|b</li></ul>', '{BackSpace}', '<ul><li>a</li></ul><p>b</p>'],
  ],
  'other words in place of selected ones': [
    ['<p>Mi|lk</p><p>Bread</p>', '(3 clicks)Tea', '<p>Tea</p><p>Bread</p>'],
  ],
};

describe.each(Object.entries(cases))('%s', (_, cases) => {
  test.each(cases)('%s, %s', async (start, presses, stored) => {
    expect(await writer.write(start, presses)).toBe(stored);
  });
});
