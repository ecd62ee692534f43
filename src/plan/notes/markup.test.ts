/*
 * Pins down how markup is cleaned for storage in notes, and how it turns into plain text and back.
 * Tables of exact results cover single rules of the cleaner, then random and very deep markup
 * checks what must hold for any input. The plain-text tests rest on the same cleaner, because
 * htmlToPlainText cleans its input before reading it.
 */
import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { nastyMarkup } from '#kit/nasty-markup.ts';
import { htmlToPlainText, noteHtml, plainTextToHtml, sanitizeRichHtml } from './markup.ts';

describe('cleaning', () => {
  // Dropped elements take their contents with them, up to the end of the input if they never end,
  // while h4 and table leave their text behind. The colour #0f08 doubles its digits to 00 ff 00
  // 88, and 0x88 / 255 gives the alpha 0.533. A list start may have one to four digits, so 12345
  // is lost. "done" stays only on an item whose nearest written parent is a "chk" list.
  test.each<[string, string]>([
    ['<script>x</script>hi', 'hi'],
    ['<script>never ended <p>x', ''],
    ['<svg><style>p{}</style>t</svg>hi', 'hi'],
    ['<svg/>hi<img src="a" onerror="x()">', 'hi'],
    ['<iframe srcdoc="<p>x</p>"><p>x</p></iframe><!-- x --><?x?>', ''],
    ['<h4>Title</h4><table><tr><td>cell', 'Titlecell'],
    ['<P onclick="x()" ID=a>a<BR/>b</P><hr>', '<p>a<br>b</p><hr>'],
    [
      '<font color="#FF0000" face="x">a</font><font face="x">b</font>',
      '<span style="color: rgb(255, 0, 0);">a</span>b',
    ],
    ['<del style="color:#f00">x</del><strike>y</strike>', '<s>x</s><s>y</s>'],
    ['<span style="font-weight:700">a</span><span style="color:red">b</span>', 'ab'],
    ['<p style="text-align:justify">a</p><span style="text-align:center">b</span>', '<p>a</p>b'],
    [
      '<b style="color: #0f08; background: RGB(1,2,3) !important; text-align:Right; position:fixed">a</b>',
      '<b style="color: rgba(0, 255, 0, 0.533); background-color: rgb(1, 2, 3); text-align: right;">a</b>',
    ],
    [
      '<ol start="12345"><li>a</ol><ol start=3><li>b</ol>',
      '<ol><li>a</li></ol><ol start="3"><li>b</li></ol>',
    ],
    [
      '<ul class="big chk"><li class="done old">a<li>b</ul>',
      '<ul class="chk"><li class="done">a</li><li>b</li></ul>',
    ],
    ['<ul><li class="done">a</li></ul>', '<ul><li>a</li></ul>'],
    [
      'a &amp; b &lt;i&gt; &eacute;&#8211;&#150;&nbsp;&unknown; 1 < 2',
      'a &amp; b &lt;i&gt; é––&nbsp;&amp;unknown; 1 &lt; 2',
    ],
  ])('%s', (markup, clean) => {
    expect(sanitizeRichHtml(markup)).toBe(clean);
  });

  // A valid task or event reference is tried before the address, so the "#" beside it is not
  // written. An id with a space fails that test, and without an address to fall back on the link
  // goes. The scheme matches in any case but is written as it came.
  test.each<[string, string]>([
    [
      'href=" https://a.example/?b=1&amp;c=2 " onclick="x()"',
      'href="https://a.example/?b=1&amp;c=2" target="_blank" rel="noopener noreferrer"',
    ],
    ['href="MAILTO:a@b.example"', 'href="MAILTO:a@b.example" target="_blank" rel="noopener noreferrer"'],
    ['href="#" data-k="task" data-id="t-1:2"', 'data-k="task" data-id="t-1:2"'],
    ['data-k="event" data-id="ics-4|9@example.org/x"', 'data-k="event" data-id="ics-4|9@example.org/x"'],
    ['data-k="event" data-id="two words"', ''],
    ['data-k="note" data-id="n-1"', ''],
    ['href="ftp://a.example"', ''],
    ['href="java&#10;script:alert(1)"', ''],
    ['href="data:text/html,x"', ''],
    ['href="/settings"', ''],
  ])('a link with %s', (attributes, kept) => {
    expect(sanitizeRichHtml(`<a ${attributes}>x</a>`)).toBe(kept ? `<a ${kept}>x</a>` : 'x');
  });

  // A block ends the open paragraph, so the later end tag of that paragraph finds nothing to end.
  // An inner list shields the item around it: b does not end a, but c does once the inner list is
  // over.
  test.each<[string, string]>([
    ['<p>a<ul><li>b</ul></p>c', '<p>a</p><ul><li>b</li></ul>c'],
    ['<p><button><p>a</p></button></p>', '<p></p><p>a</p>'],
    ['<h1>a<h2>b</h2></h1>', '<h1>a</h1><h2>b</h2>'],
    ['<div>a</b></p>b</div>c', '<div>ab</div>c'],
    ['<ul><li>a<ul><li>b</ul><li>c</ul>', '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>'],
    ['<div class="chk"><li class="done">a</li></div>', '<div><li>a</li></div>'],
  ])('wrong nesting is repaired in one pass: %s', (markup, clean) => {
    expect(sanitizeRichHtml(markup)).toBe(clean);
  });

  const color = String.raw`rgba?\(\d+, \d+, \d+(, [\d.]+)?\);`;
  const style = `( style="(color: ${color})?( ?background-color: ${color})?( ?text-align: (left|center|right);)?")?`;
  const link = String.raw`( data-k="(task|event)" data-id="[^\s"<>]+"| href="(https?://|mailto:)[^"<>]*" target="_blank" rel="noopener noreferrer")`;
  const allowed = new RegExp(
    [
      '</?(p|div|h[1236]|b|strong|i|em|u|s|span|ul|ol|li|blockquote|a)>',
      `<(p|div|h[1236]|b|strong|i|em|u|s|span|ul( class="chk")?|ol( start="\\d{1,4}")?|li( class="done")?|blockquote)${style}>`,
      `<a${link}>`,
      '<[bh]r>',
    ].join('|'),
    'g',
  );

  test('whatever comes in, only the few known elements come out, and cleaning again changes nothing', () => {
    fc.assert(
      fc.property(nastyMarkup, (markup) => {
        const clean = sanitizeRichHtml(markup);
        // Angle brackets in text come out escaped, so any that is left after the known tags are
        // taken away belongs to something that should not be there.
        expect(clean.replace(allowed, '')).not.toMatch(/[<>]/);
        expect(sanitizeRichHtml(clean)).toBe(clean);
      }),
      { numRuns: 3000 },
    );
  });

  test('very deep nesting is handled quickly, and the result can be cleaned again without a change', () => {
    const deep = sanitizeRichHtml(`${'<div><b><svg></b>'.repeat(20_000)}<i>x`);
    expect(sanitizeRichHtml(deep)).toBe(deep);
    // Only 200 elements can be open at once, and further ones are not written: 200 start tags of 3
    // characters and 200 end tags of 4 make 1400.
    expect(sanitizeRichHtml('<b>'.repeat(50_000)).length).toBeLessThan(5000);
    // No closing bracket ever comes, so no tag is completed and nothing is written.
    expect(sanitizeRichHtml('<a ="'.repeat(20_000))).toBe('');
  });
});

describe('plain text', () => {
  test('each block is a line, and list items carry their marks', () => {
    const markup =
      '<p>Hi</p><ul class="chk"><li class="done">A</li><li>B</li></ul><ol><li>C</li></ol><hr><p>D &amp; <b>E</b></p>';
    expect(htmlToPlainText(markup)).toBe('Hi\n[x] A\n[ ] B\n- C\n---\nD & E');
    // An empty paragraph ends two lines, one at its br and one at its own end. The run of line
    // breaks is then cut down to two, which leaves one blank line.
    expect(htmlToPlainText('<p>a</p><p><br></p><p><br></p><p>b</p>')).toBe('a\n\nb');
    // The paragraph begins a line of its own, so the mark of the item is left alone on the line
    // before.
    expect(htmlToPlainText('<ul><li><p>a</p></li></ul>')).toBe('- \na');
    expect([htmlToPlainText('<img src="a">'), htmlToPlainText(undefined)]).toEqual(['', '']);
  });

  test('text becomes a paragraph for each line', () => {
    expect(plainTextToHtml('a\n\nb')).toBe('<p>a</p><p><br></p><p>b</p>');
    expect(plainTextToHtml('1 < 2 & "x"')).toBe('<p>1 &lt; 2 &amp; "x"</p>');
    expect([plainTextToHtml(''), plainTextToHtml(null)]).toEqual(['', '']);
  });

  test('text put into markup needs no cleaning and comes back out', () => {
    // "&" followed by "lt;" looks like an escaped character and "[x] " like a ticked item, yet
    // both are plain words here and must come back as typed.
    const line = fc.string({ unit: fc.constantFrom('a', ' ', '<', '&', 'lt;', '"', '\u00a0', '[x] ', '😀') });
    fc.assert(
      fc.property(fc.array(line), (lines) => {
        const text = lines.join('\n');
        expect(sanitizeRichHtml(plainTextToHtml(text))).toBe(plainTextToHtml(text));
        expect(htmlToPlainText(plainTextToHtml(text))).toBe(text.replace(/\n{2,}/g, '\n\n').trim());
      }),
    );
  });

  test('a note without rich text shows its plain words', () => {
    expect(noteHtml({ html: '', body: 'a' })).toBe('<p>a</p>');
    // Rich text wins over the plain body, and it is cleaned even though it comes from a note.
    expect(noteHtml({ html: '<p onclick="x()">b</p>', body: 'a' })).toBe('<p>b</p>');
    expect(noteHtml({})).toBe('');
  });
});
