// The names of the characters from U+00A0 on, in order.
const latinNames =
  'nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml';

// The names of the characters from U+03B1 on, in order. The capitals come 32 code points earlier.
const greekNames =
  'alpha beta gamma delta epsilon zeta eta theta iota kappa lambda mu nu xi omicron pi rho sigmaf sigma tau upsilon phi chi psi omega';

const otherNames: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  OElig: 'Œ',
  oelig: 'œ',
  Scaron: 'Š',
  scaron: 'š',
  Yuml: 'Ÿ',
  fnof: 'ƒ',
  circ: 'ˆ',
  tilde: '˜',
  ensp: '\u2002',
  emsp: '\u2003',
  thinsp: '\u2009',
  zwnj: '\u200c',
  zwj: '\u200d',
  lrm: '\u200e',
  rlm: '\u200f',
  ndash: '–',
  mdash: '—',
  lsquo: '‘',
  rsquo: '’',
  sbquo: '‚',
  ldquo: '“',
  rdquo: '”',
  bdquo: '„',
  dagger: '†',
  Dagger: '‡',
  bull: '•',
  hellip: '…',
  permil: '‰',
  prime: '′',
  Prime: '″',
  lsaquo: '‹',
  rsaquo: '›',
  euro: '€',
  trade: '™',
  larr: '←',
  uarr: '↑',
  rarr: '→',
  darr: '↓',
  harr: '↔',
  rArr: '⇒',
  hArr: '⇔',
  minus: '−',
  radic: '√',
  infin: '∞',
  asymp: '≈',
  ne: '≠',
  le: '≤',
  ge: '≥',
  hearts: '♥',
  check: '✓',
};

function charactersFrom(first: number, names: readonly string[]): [string, string][] {
  return names.map((name, index) => [name, String.fromCharCode(first + index)]);
}

const greek = greekNames.split(' ');
const capitals = greek.map((name) => name.replace(/^./, (letter) => letter.toUpperCase()));

/** The characters that have a name in markup, except for names that are hardly ever used. */
export const namedCharacters: ReadonlyMap<string, string> = new Map([
  ...charactersFrom(0xa0, latinNames.split(' ')),
  ...charactersFrom(0x3b1, greek),
  ...charactersFrom(0x391, capitals).filter(([name]) => name !== 'Sigmaf'),
  ...Object.entries(otherNames),
]);

// The characters that numeric references from 128 on stand for: old word processors used the Windows code page.
const windowsCharacters = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ';

function numberedCharacter(code: number): string {
  if (code === 13) return '\n';
  if (code >= 0x80 && code < 0xa0) return windowsCharacters.charAt(code - 0x80);
  const isCharacter = code > 0 && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff);
  return isCharacter ? String.fromCodePoint(code) : '\ufffd';
}

const reference = /&(?:#(?:x([\da-f]+)|(\d+));?|([a-z][a-z\d]*);)/gi;

/** Replaces the character references in a piece of markup. Unknown names stay as they are. */
export function readReferences(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(reference, (written, hex?: string, decimal?: string, name?: string) => {
    if (name) return namedCharacters.get(name) ?? written;
    return numberedCharacter(hex ? Number.parseInt(hex, 16) : Number(decimal));
  });
}
