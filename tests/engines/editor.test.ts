import { afterAll, beforeAll, describe, expect, inject, test } from 'vitest';
import { Writer } from '../kit/engines/writer.ts';

const engine = inject('engine');
let writer: Writer;
beforeAll(async () => {
  writer = await Writer.sitDown(engine, inject('address'));
});
afterAll(() => writer.leave());

// The text with the caret or the selection, what is pressed, and what is stored then.
const cases: Readonly<Record<string, [start: string, presses: string, stored: string][]>> = {
  'formats of selected words': [
    ['<p>Oat [milk] now</p>', '{ctrl+b}', '<p>Oat <b>milk</b> now</p>'],
    ['<p>Oat [milk] now</p>', '(Italic)', '<p>Oat <i>milk</i> now</p>'],
    ['<p>Oat <u>[milk]</u> now</p>', '{ctrl+u}', '<p>Oat milk now</p>'],
    ['<p>Oat <s>[milk]</s> now</p>', '(Strikethrough)', '<p>Oat milk now</p>'],
    ['<p>[Oat</p><p>milk]</p>', '{ctrl+shift+x}', '<p><s>Oat</s></p><p><s>milk</s></p>'],
    [
      '<p><span style="background-color: rgb(255, 243, 168);">Oat [milk] now</span></p>',
      '(Text color and highlight)(No highlight)',
      '<p><span style="background-color: rgb(255, 243, 168);">Oat </span>milk<span style="background-color: rgb(255, 243, 168);"> now</span></p>',
    ],
    ['<p>Oat <b>[milk]</b></p>', '{BackSpace}tea', '<p>Oat <b>tea</b></p>'],
  ],
  'formats of what is typed next': [
    ['<p>|</p>', 'Oat {ctrl+i}milk{ctrl+i} now', '<p>Oat <i>milk</i> now</p>'],
    ['<p>Oat |</p>', '(Bold)milk(Bold) now', '<p>Oat <b>milk</b> now</p>'],
    [
      '<p><span style="color: rgb(220, 38, 38);">Oat|</span></p>',
      '(Text color and highlight)(Default color) milk',
      '<p><span style="color: rgb(220, 38, 38);">Oat</span> milk</p>',
    ],
  ],
  Enter: [
    ['<p>Mi|lk</p>', '{Return}', '<p>Mi</p><p>lk</p>'],
    ['<h1>Milk|</h1>', '{Return}Tea', '<h1>Milk</h1><p>Tea</p>'],
    [
      '<blockquote>Milk|</blockquote>',
      '{Return}Tea',
      '<blockquote>Milk</blockquote><blockquote>Tea</blockquote>',
    ],
    [
      '<blockquote><i>Milk|</i></blockquote>',
      '{Return}Tea',
      '<blockquote><i>Milk</i></blockquote><blockquote><i>Tea</i></blockquote>',
    ],
    ['<blockquote>Milk|</blockquote>', '{Return}{Return}Tea', '<blockquote>Milk</blockquote><p>Tea</p>'],
    [
      '<ul class="chk"><li class="done">a|</li></ul>',
      '{Return}b',
      '<ul class="chk"><li class="done">a</li><li>b</li></ul>',
    ],
    [
      '<ul><li>a|<ul><li>b</li></ul></li></ul>',
      '{Return}c',
      '<ul><li>a</li><li>c<ul><li>b</li></ul></li></ul>',
    ],
    ['<ul><li><h2>a|b</h2></li></ul>', '{Return}', '<ul><li><h2>a</h2></li><li><h2>b</h2></li></ul>'],
  ],
  Backspace: [
    ['<h2>Milk</h2><p>|Tea</p>', '{BackSpace}, ', '<h2>Milk, Tea</h2>'],
    ['<p>Milk</p><blockquote>|Tea</blockquote>', '{BackSpace}', '<p>Milk</p><p>Tea</p>'],
    ['<p>Milk</p><hr><p>|Tea</p>', '{BackSpace}', '<p>Milk</p><p>Tea</p>'],
    ['<ol><li>a</li><li>|b</li><li>c</li></ol>', '{BackSpace}{BackSpace}', '<ol><li>ab</li><li>c</li></ol>'],
    ['<ul><li>a<ul><li>|b</li></ul></li></ul>', '{BackSpace}', '<ul><li>a</li><li>b</li></ul>'],
    [
      '<ul class="chk"><li>[a]</li><li>b</li></ul>',
      '{BackSpace}c',
      '<ul class="chk"><li>c</li><li>b</li></ul>',
    ],
  ],
  Delete: [
    ['<p>Milk|</p><h2>Tea</h2>', '{Delete}, ', '<p>Milk, Tea</p>'],
    ['<p>Milk|</p><hr><p>Tea</p>', '{Delete}', '<p>Milk</p><p>Tea</p>'],
    ['<p>a</p><h1>|Milk</h1><p>Tea</p>', '{shift+Down}{Delete}', '<p>a</p><p>Tea</p>'],
    ['<p>Milk|</p><ul><li>a</li><li>b</li></ul>', '{Delete}', '<p>Milka</p><ul><li>b</li></ul>'],
    ['<ul><li>a|<ul><li>b</li></ul></li></ul>', '{Delete}', '<ul><li>ab</li></ul>'],
  ],
  lists: [
    ['<p>|</p>', '- a{Return}b{Return}{Return}c', '<ul><li>a</li><li>b</li></ul><p>c</p>'],
    ['<p>2. a|</p>', '{Return}b', '<ol start="2"><li>a</li><li>b</li></ol>'],
    ['<p>[a</p><p>b]</p>', '(Checklist)', '<ul class="chk"><li>a</li><li>b</li></ul>'],
    ['<ul><li>a</li><li>|</li></ul>', '{Tab}b', '<ul><li>a<ul><li>b</li></ul></li></ul>'],
    [
      '<ul><li>a<ul><li>b|</li><li>c</li></ul></li></ul>',
      '{shift+Tab}',
      '<ul><li>a</li><li>b<ul><li>c</li></ul></li></ul>',
    ],
  ],
  'other words for selected lines': [
    ['<h1>Mo|nday</h1><p>Rest</p>', '(3 clicks)Tuesday', '<h1>Tuesday</h1><p>Rest</p>'],
    ['<h1>Mo|nday</h1><p>Rest</p>', '(3 clicks){BackSpace}Tuesday', '<h1>Tuesday</h1><p>Rest</p>'],
    [
      '<ul><li>a|a<ul><li>b</li></ul></li></ul>',
      '(3 clicks){Delete}c',
      '<ul><li>c<ul><li>b</li></ul></li></ul>',
    ],
    ['<p>[Monday</p><p>]Rest</p>', 'Swim', '<p>Swim</p><p>Rest</p>'],
    ['<p>[Monday</p><p>]Rest</p>', '{Return}Swim', '<p><br></p><p>Swim</p><p>Rest</p>'],
    ['<p>a[b</p><h1>c</h1><ul><li>d]e</li><li>f</li></ul>', 'x', '<p>axe</p><ul><li>f</li></ul>'],
  ],
  'copy, cut and paste': [
    ['<p>Oat [milk]</p>', '{ctrl+c}{Home}{ctrl+v}', '<p>milkOat milk</p>'],
    ['<p>a[b</p><p>c</p><p>d]e</p>', '{ctrl+x}{End}{ctrl+v}', '<p>aeb</p><p>c</p><p>d</p>'],
    [
      '<ul><li>a</li><li>bb|b</li><li>c</li></ul>',
      '(3 clicks){ctrl+x}{Up}{Home}{ctrl+v}',
      '<ul><li>bbb</li><li>a</li><li>c</li></ul>',
    ],
    ['<h1>Mo|nday</h1><p>Rest</p>', '(3 clicks){ctrl+x}', '<p>Rest</p>'],
    ['<ul><li>a</li><li>bb|b</li></ul><p>c</p>', '(3 clicks){ctrl+x}', '<ul><li>a</li></ul><p>c</p>'],
  ],
  'undo and redo': [
    ['<p>Oat|</p>', ' milk{Return}Tea{ctrl+z}{ctrl+z}', '<p>Oat milk</p>'],
    ['<p>Oat|</p>', ' milk{Return}Tea{ctrl+z}{ctrl+z}{ctrl+y}{ctrl+shift+z}', '<p>Oat milk</p><p>Tea</p>'],
    ['<p>[Oat]</p>', '{ctrl+b}(Checklist){ctrl+z}{ctrl+z}', '<p>Oat</p>'],
  ],
};

describe.each(Object.entries(cases))('%s', (_, cases) => {
  test.each(cases)('%s, %s', async (start, presses, stored) => {
    expect(await writer.write(start, presses)).toBe(stored);
  });
});

// In tests, Firefox composes nothing, and Chromium forgets a dead key now and then.
test.runIf(engine === 'webkit')('a composed letter', async () => {
  expect(await writer.write('<p>Caf|</p>', '{dead_acute}{e} au lait')).toBe('<p>Café au lait</p>');
  expect(await writer.write('<p>Caf|</p>', '{dead_acute}{e} au lait{ctrl+z}')).toBe('<p>Caf</p>');
});
