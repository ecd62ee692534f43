import fc from 'fast-check';
import { expect, test } from 'vitest';
import { mergeMarkup, mergePlainTexts } from './merge-texts.ts';

test.each([
  ['lines added at both ends', 'b', 'a\nb', 'b\nc', 'a\nb\nc'],
  [
    'words changed in one line',
    'Buy milk today',
    'Buy fresh milk today',
    'Buy milk today at 5',
    'Buy fresh milk today at 5',
  ],
  ['words added at the same place', 'Go', 'Go north', 'Go now', 'Go north now'],
  ['other words added after a blank', 'Go ', 'Go north', 'Go now', 'Go north now'],
  ['a word that both write on in', 'Buy milk', 'Buy milk, eggs', 'Buy milk; tea', 'Buy milk, eggs; tea'],
  ['a word that is replaced and written on in', 'Buy milk', 'Buy tea', 'Buy milks', 'Buy milks\nBuy tea'],
  ['an empty line that both begin in', 'a\n\nb', 'a\nGo\nb', 'a\nEat\nb', 'a\nEat\nGo\nb'],
  ['a line deleted here and changed there', 'a\nb\nc', 'a\nc', 'a\nB\nc', 'a\nB\nc'],
  ['a line deleted here, another one added there', 'a\nb', 'b', 'a\nb\nc', 'b\nc'],
  ['the last line changed here, another one added below it there', 'a\nb', 'a\nB', 'a\nb\nc', 'a\nB\nc'],
  ['the only line deleted here, others added around it there', 'b', '', 'a\nb\nc', 'a\nc'],
  ['lines that follow each other changed here and there', 'a\nb\nc', 'A\nb\nc', 'a\nB\nc\nd', 'A\nB\nc\nd'],
  [
    'two lines changed here, one of them there',
    'Go\nEat',
    'Go now\nEat',
    'Go north\nEat up',
    'Go north now\nEat up',
  ],
  [
    'a line added here between two that are being written there',
    'Go\nEat',
    'Go\nRest\nEat',
    'Go now\nEat up',
    'Go now\nRest\nEat up',
  ],
  [
    'sentences added at the same place',
    'We stay here.',
    'We stay here. It has a stove.',
    'We stay here. Bring wood.',
    'We stay here. Bring wood. It has a stove.',
  ],
  ['sentences that are still being typed', 'Go. Eat.', 'Go. Eat. Re', 'Go. Eat. Sl', 'Go. Eat. Re Sl'],
  [
    'a sentence changed in two ways',
    'Come at noon. Bring wood.',
    'Come at one. Bring wood.',
    'Come at two. Bring wood.',
    'Come at one. Come at two. Bring wood.',
  ],
  ['nothing before', '', 'one', 'two', 'one\ntwo'],
  [
    'two lines added, of which one is the beginning of the other',
    'Go',
    'Go\nCall Ann now',
    'Go\nCall Ann nowhere',
    'Go\nCall Ann now\nCall Ann nowhere',
  ],
  [
    'a line typed on here, corrected there with another one below it',
    'Brimg woo',
    'Brimg wood',
    'Bring wood\nEat',
    'Bring wood\nEat',
  ],
  [
    'a line added here above one like it, which is changed here and there',
    'Buy 2 apples',
    'Buy 3 apples\nBuy 2 apples and pears',
    'Buy 2 red apples',
    'Buy 3 apples\nBuy 2 red apples and pears',
  ],
  ['a sign that opens no tag', 'if a < b then', 'when a < b then', 'if a < b then go', 'when a < b then go'],
])('%s', (_, base, one, other, merged) => {
  expect(mergePlainTexts(base, one, other)).toBe(merged);
  expect(mergePlainTexts(base, other, one)).toBe(merged);
});

test.each([
  [
    'typed on here, with another line above it',
    '',
    'Eat\nPack the tent',
    'Pack the te\nGo',
    'Eat\nPack the tent\nGo',
  ],
  [
    'corrected there',
    'Go\nBrimg wood',
    'Go\nBrimg wood now',
    'Go\nBring wood\nEat',
    'Go\nBring wood now\nEat',
  ],
  ['shortened there', 'Eat\nPack the tent', 'Eat\nPack the', 'Eat\nPack the tent\nGo', 'Eat\nPack the\nGo'],
  ['followed by a blank there', '', 'Pack the', 'Pack the ', 'Pack the '],
])('a line that both have since an older text is there once: %s', (_, older, one, other, merged) => {
  expect(mergePlainTexts(older, one, other, true)).toBe(merged);
  expect(mergePlainTexts(older, other, one, true)).toBe(merged);
});

test('every piece of a very long line stays', () => {
  const line = '<'.repeat(300_000);
  expect(mergePlainTexts(line, `${line} end`, `begin ${line}`) === `begin ${line} end`).toBe(true);
});

test('items of a list are ticked and added on two devices', () => {
  const list = (...items: string[]) => `<ul class="chk">${items.join('')}</ul><p>End</p>`;
  const [milk, ticked, eggs, bread] = [
    '<li>Milk</li>',
    '<li class="done">Milk</li>',
    '<li>Eggs</li>',
    '<li>Bread</li>',
  ];
  expect(mergeMarkup(list(milk, eggs), list(ticked, eggs), list(milk, eggs, bread))).toBe(
    list(ticked, eggs, bread),
  );
});

test('two people write on in the same line of a note, one of them after a blank', () => {
  const page = (line: string) => `<p>${line}</p><p>End</p>`;
  expect(mergeMarkup(page('Bring&nbsp;'), page('Bring wood'), page('Bring a <b>stove</b>'))).toBe(
    page('Bring a <b>stove</b> wood'),
  );
});

test('sentences added to the same paragraph of a note follow one another', () => {
  const page = (...added: string[]) => `<p>We stay <b>here</b>.${added.join('')}</p><p>End</p>`;
  const [wood, stove] = [' Bring wood.', ' It has a <i>stove</i>.'];
  expect(mergeMarkup(page(), page(stove), page(wood))).toBe(page(wood, stove));
});

test('no line that somebody wrote is lost, and both sides get the same result', () => {
  const lines = fc.array(fc.constantFrom('a', 'b', 'c', 'd'), { maxLength: 8 });
  const fresh = (mark: string) => (text: readonly string[]) => [...text, mark];
  fc.assert(
    fc.property(lines, lines, lines, (base, one, other) => {
      const [mine, theirs] = [fresh('mine')(one), fresh('theirs')(other)].map((text) => text.join('\n'));
      const merged = mergePlainTexts(base.join('\n'), mine ?? '', theirs ?? '');
      expect(merged).toBe(mergePlainTexts(base.join('\n'), theirs ?? '', mine ?? ''));
      expect(merged.split('\n')).toEqual(expect.arrayContaining(['mine', 'theirs']));
    }),
  );
});
