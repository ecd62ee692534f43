import { expect, test } from 'vitest';
import { safeLink } from './safe-link.ts';

test.each([
  ['https://example.org/a?b=1#c', 'https://example.org/a?b=1#c'],
  [' HTTP://Example.org ', 'http://example.org/'],
  ['javascript:alert(1)', undefined],
  ['java\nscript:alert(1)', undefined],
  ['data:text/html,<script>', undefined],
  ['//example.org', undefined],
  ['example.org', undefined],
  ['', undefined],
  [undefined, undefined],
])('%j opens as %j', (address, link) => {
  expect(safeLink(address)).toBe(link);
});
