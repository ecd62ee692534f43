/*
 * Builds random strings of markup from three word lists. Up to 24 parts are drawn, in the ratio 4
 * to 3 to 3 from opening tags, closing tags and loose pieces, and joined without a separator.
 * Nothing pairs the tags, so wrong nesting comes by itself.
 */
import fc from 'fast-check';

const names = [
  ...['p', 'div', 'h1', 'h2', 'h4', 'b', 'i', 'strike', 'span', 'font', 'a', 'ul', 'ol', 'li', 'blockquote'],
  ...[
    'script',
    'style',
    'svg',
    'math',
    'template',
    'table',
    'td',
    'button',
    'object',
    'title',
    'textarea',
    'noscript',
  ],
  ...['br', 'hr', 'img', 'IFRAME', 'math-', 'constructor'],
];

/**
 * Each text but the empty one begins with a space, because it is put right behind the name of the
 * tag. The open quote in x=" swallows the parts after it up to the next double quote.
 */
const attributes = [
  '',
  ' class="chk"',
  " class='done x'",
  ' onclick=alert(1)',
  ' style="color:#f00;position:fixed"',
  ' style="background:rgba(1,2,3,.5);text-align:center"',
  ' color="#12345678"',
  ' start=3',
  ' href="https://a.example/?b=1&lt=2"',
  ' href=" java&#115;cript:alert(1)"',
  ' data-k=task data-id="t|1"',
  ' data-k="event" data-id="a b"',
  ' /',
  ' x="',
  ' title="</p><img src=x onerror=alert(1)>"',
];

/**
 * The last piece is half of a surrogate pair, which is no character by itself.
 */
const others = [
  ...[
    'words ',
    'a < b & c',
    '&lt;script&gt;',
    '&nbsp;',
    '&#13;',
    '&#0;',
    '&bogus;',
    '&copy',
    '\r\n',
    '\0',
    '"',
    "'",
  ],
  ...[
    '<!--',
    '-->',
    '<!-->',
    '<![CDATA[',
    ']]>',
    '</',
    '<',
    '>',
    '<p',
    '</p',
    '/>',
    '<?x',
    '\u00a0',
    '😀',
    '\ud800',
  ],
];

/**
 * Markup as nobody should write it: with elements that are left open, closed twice or nested wrongly, and with attempts
 * to do harm.
 */
export const nastyMarkup = fc
  .array(
    fc.oneof(
      {
        weight: 4,
        arbitrary: fc
          .tuple(fc.constantFrom(...names), fc.constantFrom(...attributes))
          .map(([name, rest]) => `<${name}${rest}>`),
      },
      { weight: 3, arbitrary: fc.constantFrom(...names).map((name) => `</${name}>`) },
      { weight: 3, arbitrary: fc.constantFrom(...others) },
    ),
    { maxLength: 24 },
  )
  .map((parts) => parts.join(''));
