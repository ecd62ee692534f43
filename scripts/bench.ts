import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import { firstVisitKilobytes, firstVisitRequests } from './bench/first-visit.ts';
import { frames } from './bench/frames.ts';
import type { Line, Measured, Section } from './bench/line.ts';
import { memory } from './bench/memory.ts';
import { presses, pressesOfAnySize } from './bench/presses.ts';
import { happenings } from './bench/tabs-and-start.ts';
import { LargePlanVisitor } from './bench/visitor.ts';
import { requireChromium } from './browsers.mjs';
import { serveFresh } from './site.ts';

const sections: readonly Section[] = [
  // These take longest, so they come first.
  {
    title: 'What happens without a press, in times of what it is measured against',
    unit: '×',
    decimals: 2,
    lines: [...happenings, ...memory],
  },
  {
    title: 'A press in a plan of 50,000 tasks, in times of the same press in one of 10,000',
    unit: '×',
    decimals: 2,
    lines: pressesOfAnySize,
  },
  {
    title: 'What the page works from the press until all is drawn and stored, in times of drawing 1,000 rows',
    unit: '×',
    decimals: 2,
    lines: presses,
  },
  { title: 'What a first visit loads', unit: 'KB', decimals: 0, lines: firstVisitKilobytes },
  { title: 'In how many requests', unit: '', decimals: 0, lines: firstVisitRequests },
  // Measured last, with nothing beside it: a single disturbed frame counts.
  {
    title: 'The longest frame while something moves, in times of drawing 1,000 rows',
    unit: '×',
    decimals: 2,
    lines: frames,
  },
];

/**
 * How many browsers measure at the same time. This works because they mostly wait until a page is idle, and because
 * results are processor time, or are compared with other work of the same browser.
 */
const browsersAtOnce = 4;

/**
 * With words after it, such as `npm run bench -- board`, only the lines with one of them in their name are measured.
 */
const words = process.argv.slice(3).map((word) => word.toLowerCase());
const isWanted = ({ name }: Line) =>
  words.length === 0 || words.some((word) => name.toLowerCase().includes(word));

const wanted = sections.flatMap((section) =>
  section.lines.filter(isWanted).map((line) => ({ section, line })),
);
/** A line that takes longer than this is given up. */
const longestLineMs = 120_000;

const found = new Map<Line, Measured | 'given up'>();
let told = 0;
let isSlow = false;

/** Prints the results in order, up to the first one that isn't finished. */
function tell(): void {
  for (let next = wanted[told]; next; next = wanted[told]) {
    const { section, line } = next;
    const measured = found.get(line);
    if (!measured) return;
    if (wanted[told - 1]?.section !== section) console.log(`\n${section.title}:`);
    told += 1;
    if (measured === 'given up') {
      isSlow = true;
      console.log(line.name.padEnd(56), 'given up after two minutes');
      continue;
    }
    const { value, ms, tooLong } = measured;
    const isOver = !(value <= line.atMost) || tooLong !== undefined;
    isSlow ||= isOver;
    console.log(
      line.name.padEnd(56),
      `${value.toFixed(section.decimals)} ${section.unit}`.padStart(9),
      `of ${line.atMost.toFixed(section.decimals)}`.padStart(8),
      (ms === undefined ? '' : `${ms.toFixed(0)} ms`).padStart(8),
      tooLong === undefined ? '' : ` ${tooLong.toFixed(0)} ms without a pause,`,
      isOver ? ' too slow' : '',
    );
  }
}

const site = await serveFresh();

/** Measures lines one after another in a browser of its own, until none is waiting. */
async function measure(waiting: Line[]): Promise<void> {
  if (waiting.length === 0) return;
  const browser = await chromium.launch({ executablePath: requireChromium() });
  const visitor = await LargePlanVisitor.arrive(browser, site.address);
  for (let line = waiting.shift(); line; line = waiting.shift()) {
    const measuring = line.measure(visitor);
    const measured = await Promise.race([measuring, wait(longestLineMs)]);
    found.set(line, measured ?? 'given up');
    tell();
    if (measured) continue;
    // What still goes on in this browser ends with it.
    measuring.catch(() => {});
    await browser.close();
    return measure(waiting);
  }
  await browser.close();
}

const lines = wanted.map(({ line }) => line);
const shared = lines.filter((line) => !frames.includes(line));
await Promise.all(Array.from({ length: browsersAtOnce }, () => measure(shared)));
await measure(lines.filter((line) => frames.includes(line)));
await site.close();
process.exit(isSlow ? 1 : 0);
