import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseAst } from 'vite';
import { expect, test } from 'vitest';
import { growthOf } from '#kit/growth.ts';

function expressionsIn(part: unknown): RegExp[] {
  if (typeof part !== 'object' || part === null) return [];
  if ('regex' in part) {
    const { pattern, flags } = part.regex as { pattern: string; flags: string };
    return [new RegExp(pattern, flags.replace('y', ''))];
  }
  return Object.values(part).flatMap(expressionsIn);
}

const files = [import.meta.dirname, join(import.meta.dirname, '../backend')].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .map((name) => join(folder, name)),
);
const expressions = files.flatMap((file) =>
  expressionsIn(parseAst(readFileSync(file, 'utf8'), { lang: 'ts' })),
);

/** Texts that keep an expression trying: what it begins with, one of its characters very often, and no end. */
function hostileTexts({ source }: RegExp): ((size: number) => string)[] {
  const plain = source
    .replace(/\\[sS]/g, ' ')
    .replace(/\\d/g, '0')
    .replace(/\\[wbpB]/g, 'a')
    .replaceAll('\\', '');
  const [start = ''] = /^\^?([^[\](){}*+?|.^$]*)/.exec(plain)?.slice(1) ?? [];
  return [...new Set([...plain, ' ', 'a', '0', '.'])].map(
    (letter) => (size) => `${start}${letter.repeat(size)}\0`,
  );
}

test('no expression takes much longer than the text is', async () => {
  expect(expressions.length).toBeGreaterThan(200);
  const slow = new Set<string>();
  for (const expression of new Set(expressions)) {
    const read = (text: string) => text.replace(expression, '');
    for (const textOf of hostileTexts(expression)) {
      const begun = performance.now();
      read(textOf(20_000));
      // Only what takes noticeable time is measured properly.
      if (performance.now() - begun > 20 && (await growthOf(read, textOf, 2_000)) > 20) {
        slow.add(String(expression));
        break;
      }
    }
  }
  expect([...slow]).toEqual([]);
});
