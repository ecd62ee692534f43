import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { makeGoal, makePillar, makePlan } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, pressKey, write } from '#kit/screen.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import { closeAnchoredPop } from './anchored-pop.ts';
import { type ColumnSettingsSpec, openColumnSettings } from './column-settings.ts';

const anchor = buildElement('button', null, 'Settings');
beforeEach(async () => {
  await page.viewport(1200, 900);
  document.body.append(anchor);
});
afterEach(() => {
  closeAnchoredPop();
  document.body.replaceChildren();
});

/** Opens the settings of a column and records what they change. */
function open(changes: Partial<ColumnSettingsSpec> = {}) {
  const kept: { name?: string; rule?: string | null; filter?: RuleGroup } = {};
  const spec: ColumnSettingsSpec = {
    name: 'Next',
    rule: null,
    data: makePlan({ pillars: [makePillar('Body')], goals: [makeGoal('Run')] }),
    rename: (name) => Object.assign(kept, { name }),
    setRule: (rule) => Object.assign(kept, { rule }),
    setFilter: (filter) => Object.assign(kept, { filter }),
    ...changes,
  };
  openColumnSettings(anchor, spec);
  return kept;
}
/** Enters a name and leaves the field. */
const rename = (name: string) => write('Name', name).dispatchEvent(new Event('change'));
const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]');
const says = () => dialog()?.querySelector('.rules-say')?.textContent;
const isOn = (name: string) => button(name).getAttribute('aria-pressed') === 'true';

test('a column gets another name and rule, and its settings show both at once', () => {
  const kept = open();
  expect(isOn('Tasks you put here')).toBe(true);
  rename(' Soon ');
  expect(kept.name).toBe('Soon');
  expect(dialog()?.ariaLabel).toBe('Next Column Settings');
  expect(dialog()?.querySelector('h2')?.textContent).toBe('Soon Column Settings');
  press('Due today');
  expect(kept.rule).toBe('today');
  expect(isOn('Due today')).toBe(true);
  rename('  ');
  expect([kept.name, field('Name').value], 'a column always has a name').toEqual(['Soon', 'Soon']);

  const name = write('Name', 'Later');
  name.focus();
  pressKey('Escape');
  name.blur();
  expect([kept.name, field('Name').value], 'Escape puts the old name back').toEqual(['Soon', 'Soon']);
  pressKey('Escape');
  expect(document.querySelector('.anchored-pop')).toBeNull();
});

test('the settings stay in the window when they get wider for rules', async () => {
  anchor.style.cssText = 'position: fixed; right: 100px';
  onTestFinished(() => anchor.removeAttribute('style'));
  open();
  press('Advanced');
  await expect.poll(() => dialog()?.getBoundingClientRect().right).toBe(innerWidth - 8);
});

test('rules can be built by pressing buttons, and a sentence describes them', () => {
  const kept = open();
  press('Advanced');
  expect(says()).toBe('No rules yet: this column takes nothing.');
  press('+ Add a rule');
  press('Tomorrow');
  press('is not');
  press('+ And');
  press('+ Or');
  expect(says()).toBe(
    'Tasks that are not scheduled tomorrow and have a deadline, or tasks that are scheduled',
  );

  const menu = field<HTMLSelectElement>('Field');
  menu.value = 'impact';
  menu.dispatchEvent(new Event('change'));
  press('High');
  expect(says(), 'a rule about impact has at least one level').toMatch(/are High impact$/);
  press('Remove this rule');
  expect(kept.filter?.rules, 'an empty box is removed').toHaveLength(1);
  press('Remove this rule');
  press('Remove this rule');
  expect(kept.filter?.rules).toEqual([]);
});

test('rules that the simple editor cannot show open in the nested editor', () => {
  const kept = open({
    rule: 'filter',
    filter: {
      id: 'a',
      match: 'all',
      rules: [
        { id: 'b', field: 'title', op: 'has', value: 'call' },
        { id: 'c', field: 'gone', op: 'is' },
      ],
    },
  });
  expect(dialog()?.textContent).toContain('Made with the old rules editor.');
  expect(dialog()?.textContent).toContain('this field no longer exists');
  press('Any of');
  press('Not');
  press('+ Group');
  expect(buttonsNamed('+ Group'), 'groups cannot be nested any deeper').toHaveLength(1);
  expect(kept.filter).toMatchObject({ match: 'any', not: true, rules: [{}, {}, { match: 'all' }] });
  press('Start over with simple rules');
  expect(kept.filter?.rules).toEqual([]);
  expect(says()).toMatch(/^No rules yet/);
});

test('a column that must follow a rule has no choice to be filled by hand', () => {
  open({ smartOnly: true, rule: 'today' });
  expect(buttonsNamed('Tasks you put here')).toEqual([]);
  expect(buttonsNamed('Delete column')).toEqual([]);
});
