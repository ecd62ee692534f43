import { chromium } from 'playwright';
import { createServer } from 'vite';
import { measureFirstPage } from './bench/first-page.ts';
import type { Measured } from './bench/measure.ts';
import { requireChromium } from './chromium.mjs';

const server = await createServer({ configFile: false, logLevel: 'warn', server: { port: 0, hmr: false } });
await server.listen();
const browser = await chromium.launch({ executablePath: requireChromium() });
const page = await browser.newPage();
await page.goto(`${server.resolvedUrls?.local[0]}scripts/bench/`);
// As text: the import has to happen in the page.
const result: { megabytes: number; paths: Measured[] } = await page.evaluate(
  `import('/scripts/bench/measure.ts').then(({ measure }) => measure())`,
);
await server.close();
result.paths.push(await measureFirstPage(browser));
await browser.close();

console.log(
  `Times of one JSON.stringify of a plan of ${result.megabytes.toFixed(1)} MB, and the most allowed:`,
);
for (const { name, ratio, atMost } of result.paths) {
  const verdict = ratio > atMost ? '  too slow' : '';
  console.log(
    `${name.padEnd(60)} ${ratio.toFixed(2).padStart(6)} ${atMost.toFixed(2).padStart(6)}${verdict}`,
  );
}
process.exit(result.paths.some(({ ratio, atMost }) => ratio > atMost) ? 1 : 0);
