import { afterEach, expect, test } from 'vitest';
import '#foundation/theme.css';
import { enhanceSelect } from '#foundation/ui/select-buttons.ts';
import { makeList, makePlan } from '#kit/plans.ts';
import { field, press } from '#kit/screen.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import { renderNestedRulesEditor } from './nested-rules-editor.ts';

afterEach(() => document.body.replaceChildren());

test('the field, comparison and value of a condition can be changed one after the other, without a redraw in between', () => {
  let rules: RuleGroup = { id: 'a', match: 'all', rules: [] };
  const onChange = (next: RuleGroup) => {
    rules = next;
  };
  const data = makePlan({ lists: [makeList('Home')] });
  document.body.append(renderNestedRulesEditor({ data, rules, kinds: ['task'], onChange }));
  const pick = (name: string, value: string) => {
    const menu = field<HTMLSelectElement>(name);
    menu.value = value;
    menu.dispatchEvent(new Event('change'));
  };
  const condition = () => rules.rules[0] as RuleCondition;
  const says = () => document.querySelector('.rules-say')?.textContent;

  press('+ Condition');
  pick('Field', 'day');
  expect(condition()).toMatchObject({ field: 'day', op: 'within', value: 'today' });
  expect(field<HTMLSelectElement>('Day').value).toBe('today');
  expect(says()).toBe('day today');

  pick('Field', 'title');
  const words = field('Title');
  words.value = 'call';
  words.dispatchEvent(new Event('change'));
  // This menu was drawn before the text was entered.
  pick('Title: how it is compared', 'hasNot');
  expect(condition()).toMatchObject({ op: 'hasNot', value: 'call' });
  expect(says()).toBe('title does not contain “call”');

  press('Remove this rule');
  expect(rules.rules).toEqual([]);
});

test('on a phone, a condition inside three groups still has room for its text', () => {
  const group = (id: string, ...rules: RuleGroup['rules']): RuleGroup => ({ id, match: 'any', rules });
  const condition: RuleCondition = { id: 'd', field: 'board', op: 'is', value: [] };
  const editor = renderNestedRulesEditor({
    data: makePlan({ lists: [makeList('Home')] }),
    rules: group('a', group('b', group('c', condition))),
    kinds: ['task'],
    onChange: () => {},
  });
  editor.style.width = '340px';
  document.body.append(editor);
  expect(editor.querySelector('.rule-cond')?.clientWidth).toBeGreaterThan(200);
});

test('a long list of choices keeps its scroll position', () => {
  const condition: RuleCondition = { id: 'c', field: 'board', op: 'is', value: [] };
  const lists = Array.from({ length: 60 }, (_, at) => makeList(`List number ${at}`));
  const rules: RuleGroup = { id: 'a', match: 'all', rules: [condition] };
  const editor = renderNestedRulesEditor({
    data: makePlan({ lists }),
    rules,
    kinds: ['task'],
    onChange: () => {},
  });
  editor.style.width = '340px';
  document.body.append(editor);
  editor.querySelectorAll('select').forEach(enhanceSelect);
  const box = () => editor.querySelector('.rule-chips');
  box()?.scrollTo(0, 300);
  press('List number 40');
  expect(box()?.querySelector('.on')?.textContent).toBe('List number 40');
  expect(box()?.scrollTop).toBe(300);
});
