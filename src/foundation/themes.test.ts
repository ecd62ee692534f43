/*
 * Reads the colours out of the style sheets as plain text and checks them without a browser. The
 * themes are parsed once while the tests are collected, because the contrast test makes one case
 * from each of them.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

/** The colours of every theme, read from the style sheets. Colours that a theme doesn't set come from Light. */
function readThemes(): Map<string, Map<string, string>> {
  const themes = new Map<string, Map<string, string>>();
  for (const file of ['theme.css', 'themes.css']) {
    const css = readFileSync(new URL(file, import.meta.url), 'utf8');
    // A :root block has no captured id, so its colours are stored under draft.
    for (const [, id = 'draft', body = ''] of css.matchAll(/(?::root|\[data-theme="(\w+)"\]) \{([^}]*)\}/g)) {
      const colours = themes.get(id) ?? new Map<string, string>();
      for (const [, name = '', value = ''] of body.matchAll(/--([\w-]+): (#[0-9a-f]{6});/g)) {
        colours.set(name, value);
      }
      themes.set(id, colours);
    }
  }
  return themes;
}

function luminance(colour: string): number {
  // The offsets skip the number sign: #ff8000 gives ff, 80 and 00.
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(colour.slice(at, at + 2), 16) / 255;
    // Undoes the sRGB curve, as the weights below hold only for linear light.
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

function contrast(a: string, b: string): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}

const themes = readThemes();
const papers = ['paper', 'paper-raised', 'paper-sunken'];
const inks = ['ink', 'ink-soft', 'ink-faint', 'accent', 'danger', 'warn', 'good'];
/**
 * Three papers with seven inks give 21 pairs, the lines add 6, and 4 single ones follow.
 */
const pairs = [
  ...papers.flatMap((paper) => inks.map((ink) => [ink, paper, 4.5] as const)),
  ...papers.flatMap((paper) => ['focus', 'edge'].map((line) => [line, paper, 3] as const)),
  ['accent-ink', 'accent', 4.5] as const,
  ['ink', 'accent-soft', 4.5] as const,
  ['ink-soft', 'accent-soft', 4.5] as const,
  ['accent', 'accent-soft', 4.5] as const,
];

test('there are eight themes, and each sets all colours', () => {
  expect(themes.size).toBe(8);
  const names = [...(themes.get('draft')?.keys() ?? [])].sort();
  // The id is part of both lists so that a failure names the theme.
  for (const [id, colours] of themes) expect([id, ...[...colours.keys()].sort()]).toEqual([id, ...names]);
});

test.each([...themes])('in %s all text has enough contrast', (_id, colours) => {
  const faint = pairs
    .map(([ink, paper, least]) => ({
      ink,
      paper,
      least,
      is: contrast(colours.get(ink) ?? '', colours.get(paper) ?? ''),
    }))
    .filter(({ is, least }) => !(is >= least));
  // A missing colour becomes NaN, which the negated comparison above keeps in the list, so it
  // fails too.
  expect(faint).toEqual([]);
});
