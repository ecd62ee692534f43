import type { PlanDocument } from '#plan/document/plan-document.ts';
import { feedBoxes } from './feed-boxes.ts';
import { hotPaths } from './hot-paths.ts';
import { largePlan } from './large-plan.ts';
import { redraws } from './redraws.ts';
import { typing } from './typing.ts';

const rounds = 21;

/** What a hot path took, in times of what it is measured against. */
export interface Measured {
  name: string;
  atMost: number;
  ratio: number;
}

/** Measures every hot path in this page. */
export async function measure(): Promise<{ megabytes: number; paths: Measured[] }> {
  // Read from text, as every plan is: texts that were joined piece by piece cost far more to write.
  const stored = JSON.stringify(largePlan());
  const plan: PlanDocument = JSON.parse(stored);
  const paths: Measured[] = [];
  const all = [...hotPaths, ...redraws, ...feedBoxes, ...typing];
  for (const { name, atMost, prepare, before, against = () => JSON.stringify(plan) } of all) {
    const run = prepare(JSON.parse(stored));
    const taken: number[] = [];
    const compared: number[] = [];
    // Taken in turns, so that whatever else the machine does weighs on both alike.
    for (let round = 0; round < rounds; round += 1) {
      before?.();
      compared.push(await time(() => against(stored)));
      taken.push(await time(run));
    }
    paths.push({ name, atMost, ratio: median(taken) / median(compared) });
  }
  return { megabytes: stored.length / 1e6, paths };
}

async function time(run: () => unknown): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
