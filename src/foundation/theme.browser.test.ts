/*
 * Measures in a real browser where single letters are drawn, to check the order on screen of a
 * mixed-direction line.
 */
import { afterEach, expect, test } from 'vitest';
import './theme.css';
import { makeDiv, makeSpan } from './ui/element.ts';

afterEach(() => document.body.replaceChildren());

/** The horizontal position of a letter. */
function placeOf(element: Element, letter: string): number {
  const text = element.firstChild as Text;
  const range = document.createRange();
  range.setStart(text, text.data.indexOf(letter));
  range.setEnd(text, text.data.indexOf(letter) + 1);
  return range.getBoundingClientRect().left;
}

test('a right-to-left title stays aligned to the left, and what follows it stays in place', () => {
  const [title, time] = [makeSpan('', 'קפה 2 (חם)!'), makeSpan('', '10 AM')];
  document.body.append(makeDiv('', title, ' ', time));
  // Right-to-left text puts its last sign, the exclamation mark, leftmost and its first letter
  // further right, so these places must already be ascending.
  const places = [placeOf(title, '!'), placeOf(title, 'ק'), placeOf(time, '1')];
  expect(places).toEqual([...places].sort((a, b) => a - b));
});
