const hexColor = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/;
const mixedColor = /^rgba?\(\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})\s*(?:,\s*(0|1|0?\.\d+)\s*)?\)$/;

function colorText(red: number, green: number, blue: number, alpha = 1): string {
  const parts = [red, green, blue].map((part) => Math.min(part, 255));
  return alpha === 1
    ? `rgb(${parts.join(', ')})`
    : `rgba(${[...parts, Number(alpha.toFixed(3))].join(', ')})`;
}

function partsOfHex(digits: string): number[] {
  const step = digits.length < 6 ? 1 : 2;
  const parts = digits.match(step === 1 ? /./g : /../g) ?? [];
  return parts.map((part) => Number.parseInt(part.repeat(3 - step), 16));
}

/**
 * A colour as browsers write it, or undefined if stored text can't have it. Only numeric colours are allowed, because
 * names and variables could change with the theme.
 */
export function cleanCssColor(value: string | undefined): string | undefined {
  const color = value?.trim().toLowerCase() ?? '';
  const hex = hexColor.exec(color)?.[1];
  if (hex) {
    const [red = 0, green = 0, blue = 0, alpha = 255] = partsOfHex(hex);
    return colorText(red, green, blue, alpha / 255);
  }
  const mixed = mixedColor.exec(color);
  if (!mixed) return undefined;
  const [, red, green, blue, alpha = 1] = mixed;
  return colorText(Number(red), Number(green), Number(blue), Number(alpha));
}

const alignments: readonly string[] = ['left', 'center', 'right'];

function readDeclarations(style: string): Map<string, string> {
  const declarations = new Map<string, string>();
  for (const declaration of style.split(';')) {
    const colon = declaration.indexOf(':');
    const value = declaration.slice(colon + 1).replace(/!\s*important\s*$/i, '');
    if (colon > 0) declarations.set(declaration.slice(0, colon).trim().toLowerCase(), value.trim());
  }
  return declarations;
}

/** What stored text keeps of a style attribute: its two colours, and its alignment if `withAlignment` is set. */
export function cleanStyle(style: string | undefined, withAlignment: boolean): string {
  if (!style) return '';
  const declared = readDeclarations(style);
  const color = cleanCssColor(declared.get('color'));
  const highlight = cleanCssColor(declared.get('background-color') ?? declared.get('background'));
  const alignment = declared.get('text-align')?.toLowerCase() ?? '';
  return [
    color && `color: ${color};`,
    highlight && `background-color: ${highlight};`,
    withAlignment && alignments.includes(alignment) && `text-align: ${alignment};`,
  ]
    .filter(Boolean)
    .join(' ');
}
