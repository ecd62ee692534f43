import { expect, test } from 'vitest';
import { normalizeWebAddress, shortWebLabel } from './web-addresses.ts';

test.each([
  [' example.com/a b ', 'https://example.com/a%20b'],
  ['http://example.com', 'http://example.com/'],
  ['HTTPS://Example.com/Path', 'https://example.com/Path'],
  ['', null],
  ['localhost', null],
  ['javascript:alert("a.b")', null],
  ['mailto:me@example.com', null],
])('the typed address %j is %j in full', (typed, address) => {
  expect(normalizeWebAddress(typed)).toBe(address);
});

test.each([
  ['https://www.example.com/', 'example.com'],
  ['https://example.com/sixteen-letters', 'example.com/sixteen-letters'],
  ['https://example.com/seventeen-letter', 'example.com'],
  ['no address', 'no address'],
])('the address %j is shown as %j', (address, label) => {
  expect(shortWebLabel(address)).toBe(label);
});
