import fc from 'fast-check';
import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import type { RuleNode } from './rule-nodes.ts';
import { describeRule, ruleWarnings } from './rule-sentences.ts';
import { evaluateRule } from './rules.ts';
import {
  describeSimpleRules,
  groupToSimpleRules,
  newSimpleRule,
  type SimpleRule,
  type SimpleRuleField,
  simpleRuleChoices,
  simpleRuleFields,
  simpleRulesToGroup,
} from './simple-rules.ts';

const day = '2026-03-10';
const plan = makePlan({
  pillars: [makePillar('Health')],
  goals: [makeGoal('Run', { pillarId: 'p-health' })],
  lists: [makeList('Inbox'), makeList('Errands')],
});
const rule = (field: SimpleRuleField, picks: string[] = [], not = false): SimpleRule => ({
  field,
  not,
  picks,
});
const asked = (
  field: string,
  op: string,
  value: string | string[] | number | null = null,
): RuleCondition => ({ id: 'c', field, op, value });
const group = (match: 'all' | 'any', ...rules: RuleNode[]): RuleGroup => ({ id: 'g', match, rules });

test('simple rules can be written in the rule language and read back unchanged', () => {
  const anyRule = fc.constantFrom(...simpleRuleFields).chain(({ id }) => {
    const choices = simpleRuleChoices(id, plan).map((choice) => choice.id);
    // Impact has no "any": without picks it is written as high.
    const picks = fc.subarray(choices, { minLength: id === 'impact' ? 1 : 0 });
    return fc.record({ field: fc.constant(id), not: fc.boolean(), picks });
  });
  fc.assert(
    fc.property(fc.array(fc.array(anyRule, { maxLength: 3 }), { maxLength: 3 }), (boxes) => {
      expect(groupToSimpleRules(simpleRulesToGroup(boxes))).toEqual(boxes.filter((box) => box.length > 0));
    }),
  );
});

test('rule trees that the simple editor cannot show are refused', () => {
  const pinned = asked('pinned', 'yes');
  expect(groupToSimpleRules(group('any', group('all', pinned)))).toEqual([[rule('pinned')]]);
  expect(groupToSimpleRules(undefined)).toEqual([]);
  const others = [
    group('all', group('all', pinned)),
    group('any', pinned),
    group('any', { ...group('all', pinned), not: true }),
    group('any', group('all', asked('title', 'has', 'x'))),
    group('any', group('all', asked('sched', 'within', 'today'))),
  ];
  for (const other of others) expect(groupToSimpleRules(other)).toBeNull();
});

test.each<[string, SimpleRule[][], string, string[]]>([
  [
    'overdue or without a date',
    [[rule('scheduled', ['overdue', 'none'])]],
    'Tasks that are overdue or unscheduled',
    ['past', 'bare'],
  ],
  ['with any deadline', [[rule('deadline')]], 'Tasks that have a deadline', ['due']],
  [
    'without a deadline, and important',
    [[rule('deadline', [], true), newSimpleRule('impact')]],
    'Tasks that have no deadline and are High impact',
    ['past'],
  ],
  [
    'pinned, or of a goal',
    [[rule('pinned')], [], [rule('links', ['anygoal'])]],
    'Tasks that are Priority Pinned, or tasks that are linked to any goal',
    ['due', 'ahead'],
  ],
  [
    'not of the pillar of their goal',
    [[rule('links', ['pillar:p-health'], true)]],
    'Tasks that are not linked to Health',
    ['past', 'bare', 'ahead'],
  ],
  [
    'of the next days',
    [[rule('scheduled', ['tomorrow', 'later7'])]],
    'Tasks that are scheduled tomorrow or scheduled 7+ days out',
    ['ahead'],
  ],
])('tasks %s', (_what, boxes, sentence, ids) => {
  const tasks = [
    makeTask('past', { scheduledFor: '2026-03-09', impact: 'high' }),
    makeTask('bare'),
    makeTask('due', { deadline: day, goalId: 'g-run', scheduledFor: '2026-03-16' }),
    makeTask('ahead', { scheduledFor: '2026-03-17', starred: true }),
  ];
  const tree = simpleRulesToGroup(boxes);
  expect(describeSimpleRules(boxes, plan)).toBe(sentence);
  expect(
    tasks.filter((task) => evaluateRule(plan, taskItem(task), tree, day)).map((task) => task.title),
  ).toEqual(ids);
});

test.each<[RuleNode | null, string]>([
  [null, 'everything'],
  [group('all', asked('pillar', 'is', [])), 'everything'],
  [group('any', asked('board', 'is', ['l-errands', '*any-board', 'g-run'])), 'on Errands, Any list or Run'],
  [
    group(
      'all',
      asked('pinned', 'no'),
      group('any', asked('estimate', 'lt', 15), asked('age', 'gt'), asked('title', 'hasNot', 'x')),
    ),
    'not priority pin and (duration under 15 minutes or title does not contain “x”)',
  ],
  [{ ...group('all', asked('day', 'within', 'next7')), not: true }, 'not day in the next 7 days'],
  [
    { ...group('any', asked('day', 'undated'), asked('deadline', 'before', '2026-03-12')), not: true },
    'not (has no day or deadline before 2026-03-12)',
  ],
  [
    group('all', asked('pillar', 'isNot', ['p-health']), asked('habitStatus', 'is', ['tracking'])),
    'not in Health and Tracking',
  ],
  [group('all', asked('mood', 'is', ['x'])), 'a filter on “mood”, which no longer exists'],
])('a rule tree reads as a sentence %#', (tree, sentence) => {
  expect(describeRule(plan, tree)).toBe(sentence);
});

test('a rule that refers to something that no longer exists has a warning', () => {
  const tree = group(
    'all',
    asked('mood', 'is', ['x']),
    asked('board', 'is', ['l-errands', 'l-gone', '*any-board']),
    group(
      'any',
      asked('stage', 'is', ['stage-gone']),
      asked('pillar', 'isNot', ['p-gone']),
      asked('tag', 'is', ['gone']),
    ),
  );
  expect(ruleWarnings(plan, tree)).toEqual([
    'a filter on “mood”, which no longer exists',
    'List: “l-gone” has gone',
    'Workflow: “stage-gone” has gone',
  ]);
});
