import { chromium } from 'playwright';
import { frameMs, measureFrames } from './bench/frames.ts';
import { memory } from './bench/memory.ts';
import { measurePress, presses } from './bench/presses.ts';
import { happenings } from './bench/tabs-and-start.ts';
import { LargePlanVisitor } from './bench/visitor.ts';
import { requireChromium } from './chromium.mjs';

/** With words behind it, as in `npm run bench -- board`, only the lines that have one of them in their name are measured. */
const wanted = process.argv.slice(3).map((word) => word.toLowerCase());
const isWanted = ({ name }: { name: string }) =>
  wanted.length === 0 || wanted.some((word) => name.toLowerCase().includes(word));

const rounds = 3;
const longestTaskMs = 50;

const browser = await chromium.launch({ executablePath: requireChromium() });
const visitor = await LargePlanVisitor.arrive(browser);
console.log(
  'What the page works from the press until all is drawn and stored, in times of one JSON.stringify of the plan,\n' +
    'the most allowed, and its longest task without a pause:',
);
let slow = 0;
for (const press of presses.filter(isWanted)) {
  const { ratio, longest } = await measurePress(visitor, press, rounds);
  const isSlow = !(ratio <= press.atMost) || longest > longestTaskMs;
  if (isSlow) slow += 1;
  const figures = [ratio.toFixed(2), press.atMost.toFixed(2), `${longest.toFixed(0)} ms`];
  console.log(
    press.name.padEnd(56),
    ...figures.map((figure) => figure.padStart(7)),
    isSlow ? ' too slow' : '',
  );
}
for (const { name, atMost, measure } of [...happenings, ...memory].filter(isWanted)) {
  const ratio = await measure(visitor);
  const isSlow = !(ratio <= atMost);
  if (isSlow) slow += 1;
  const figures = [ratio, atMost].map((figure) => figure.toFixed(2).padStart(7));
  console.log(name.padEnd(56), ...figures, ' '.repeat(7), isSlow ? ' too slow' : '');
}
const frames = await measureFrames(browser, visitor, isWanted, rounds);
if (frames.length) console.log(`\nThe longest frame while something moves, of ${frameMs} ms that it has:`);
for (const { name, longest } of frames) {
  const isSlow = !(longest <= frameMs);
  if (isSlow) slow += 1;
  console.log(name.padEnd(56), `${longest.toFixed(1)} ms`.padStart(7), isSlow ? ' too slow' : '');
}
await visitor.leave();
await browser.close();
process.exit(slow ? 1 : 0);
