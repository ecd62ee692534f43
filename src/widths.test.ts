import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/** The widths at which the window changes something: very large letters, small phones, narrow sheets, phones. */
const ofWindow = ['18em', '24em', '45em', '53.75em'];
/** The same for pages and their parts. */
const ofContainers = ['17rem', '24rem', '30rem', '40rem', '48rem', '56rem', '64rem', '84rem'];

test('style sheets share a few widths at which rooms change their shape', () => {
  const others = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.css'))
    .flatMap((name) => {
      const conditions = readFileSync(join(import.meta.dirname, name), 'utf8').match(
        /@(media|container) .*/g,
      );
      return (conditions ?? []).flatMap((condition) => {
        const common = condition.startsWith('@media') ? ofWindow : ofContainers;
        const widths =
          condition
            .match(/\([^()]*width[^()]*\)/g)
            ?.join()
            .match(/[\d.]+\w+/g) ?? [];
        return widths.filter((width) => !common.includes(width)).map((width) => `${name}: ${width}`);
      });
    });
  expect(others).toEqual([]);
});
