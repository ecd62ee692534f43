/*
 * Checks the markup made from a text block, stored either as plain text with settings or as
 * markup.
 */
import { expect, test } from 'vitest';
import { arrangeHelpText, legacyArrangeHelpText } from './own-views.ts';
import { textBlockHtml } from './text-block.ts';

// Bold wraps the escaped words first, then italic, then underline, so underline ends up outermost.
// Blank lines become a break, which keeps their paragraph.
test.each([
  ['keeps empty lines', { body: 'One\n\nTwo' }, '<p>One</p><p><br></p><p>Two</p>'],
  [
    'turns its looks into tags',
    { body: 'a < b', size: 'large', align: 'right', bold: true, italic: true, underline: true },
    '<h2 style="text-align: right;"><u><i><b>a &lt; b</b></i></u></h2>',
  ],
  ['brings old help up to date', { body: legacyArrangeHelpText }, `<p>${arrangeHelpText}</p>`],
  [
    'cleans markup that came from anywhere',
    { html: '<p onclick="x()">Hi<script>x()</script></p>' },
    '<p>Hi</p>',
  ],
  ['is empty without words', { body: '  ' }, ''],
])('the markup of a text block %s', (_what, config, markup) => {
  expect(textBlockHtml(config)).toBe(markup);
});
