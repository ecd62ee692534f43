import '#foundation/theme.css';
import '../rooms.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { drawWaiting } from '#foundation/ui/parts.ts';
import { setClock } from '#kit/clock.ts';
import { planWithAll } from '#kit/random-operations.ts';
import { startShell } from '#kit/started-shell.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';

afterEach(() => document.body.replaceChildren());

const sources = Object.values(
  import.meta.glob<string>('../plan/document/*.ts', { query: '?raw', import: 'default', eager: true }),
).join('\n');

/** The fields of an interface with their types, including inherited ones. */
function fieldsOf(type: string): [name: string, type: string][] {
  const declared = new RegExp(`interface ${type}(?: extends ([^{]*))? \\{\\n(.*?)\\n\\}`, 's').exec(sources);
  const [, bases = '', body = ''] = declared ?? [];
  return [
    ...[...body.matchAll(/^ {2}(\w+)\??:\s*(.*?);$/gms)].map(([, name = '', kind = '']): [string, string] => [
      name,
      kind,
    ]),
    ...(bases.match(/\w+/g) ?? []).flatMap(fieldsOf),
  ];
}

const collections = fieldsOf('PlanDocument').map(([key, type]) => ({
  key: key as keyof PlanDocument,
  fields: fieldsOf(type.replace('[]', '')),
}));
const rounds = Math.max(...collections.map(({ fields }) => fields.length));

/**
 * A copy of the plan in which each record has one field of a wrong type. Fields and types change from record to record
 * and from round to round.
 */
function damagedPlan(sound: PlanDocument, round: number): PlanDocument {
  const plan = structuredClone(sound);
  for (const { key, fields } of collections) {
    const records = [plan[key]].flat().filter((record) => typeof record === 'object');
    records.forEach((record, place) => {
      const [name, type] = fields[(round + place) % fields.length] ?? [];
      if (name)
        Object.assign(record, {
          [name]: /^(string|number|boolean|'|\w+(Key|Time|Id)\b)/.test(type ?? '') ? [{}] : 7,
        });
    });
  }
  return plan;
}

const routes = [
  'today',
  'tasks',
  'week',
  'calendar',
  'habits',
  'notes',
  'goals',
  'pillars',
  'planner',
  'settings',
];

test('a plan opens and shows all records, whichever field has a wrong type', async () => {
  setClock('2026-03-04T10:00:00.000Z');
  await page.viewport(1200, 800);
  const told = vi.spyOn(console, 'error');
  const sound = planWithAll();
  expect(rounds).toBeGreaterThan(100);
  for (let round = 0; round < rounds; round++) {
    const plan = upgradePlan(damagedPlan(sound, round));
    for (const key of ['tasks', 'notes', 'habits', 'goals', 'lists', 'pillars', 'notepads'] as const) {
      expect(plan[key].length, `${key}, round ${round}`).toBeGreaterThanOrEqual(sound[key].length);
    }
    document.body.replaceChildren();
    startShell(`${routes[round % routes.length]}`, new PlanStore(plan, { save: async () => undefined }));
    drawWaiting(() => true);
    await Promise.resolve();
    expect(told.mock.calls, `round ${round}`).toEqual([]);
  }
});
