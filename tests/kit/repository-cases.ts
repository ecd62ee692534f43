import { expect, test } from 'vitest';
import type { PlanRepository } from '#store/repository.ts';
import { PlanSaver } from './plan-saver.ts';
import { makePlan, makeTask } from './plans.ts';

const planWith = (title: string) => makePlan({ tasks: [makeTask(title)] });

/** Cases that every repository for plans has to pass. `open` makes a new visit to it, with what was stored before. */
export function testRepository(open: () => PlanRepository, plant: (text: string) => Promise<void>): void {
  test('the plan that was saved last is there at the next visit, and nobody overwrites a plan that they have not seen', async () => {
    expect(await open().load()).toEqual({ kind: 'empty' });
    const visit = await PlanSaver.open(open());
    await visit.save(planWith('First'));
    const other = await PlanSaver.open(open());
    await visit.save(planWith('Second'));
    expect(await other.save(planWith('Third'))).toBe('moved');
    expect(await open().load()).toMatchObject({ kind: 'data', data: planWith('Second') });
    expect(await (await PlanSaver.open(open())).save(planWith('Third'))).toBe('saved');
    expect(await open().load()).toMatchObject({ kind: 'data', data: planWith('Third') });
    await open().clear();
    expect(await open().load()).toEqual({ kind: 'empty' });
  });

  test.each([
    [' \n', 'the stored value was blank'],
    ['{"pillars":', /^the stored value is not valid JSON \(.+\)$/],
    ['null', 'the stored value is not an object'],
    ['[]', 'the stored value has no pillars array'],
  ])('the text %j is reported, and set aside only when asked', async (text, reason) => {
    await plant(text);
    expect(await open().load()).toEqual({ kind: 'unreadable', reason: expect.stringMatching(reason), text });
    const visit = open();
    await visit.load();
    await visit.quarantine(text);
    expect(await open().load()).toEqual({ kind: 'empty' });
  });
}
