import './rules-editor.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  describeSimpleRules,
  newSimpleRule,
  type SimpleRule,
  type SimpleRuleField,
  simpleRuleChoices,
  simpleRuleFields,
} from '#plan/rules/simple-rules.ts';
import { impactEnabled } from '#plan/tasks/impact.ts';
import { ruleChips } from './rule-chips.ts';
import { buildRuleSelect } from './rule-select.ts';

type Boxes = SimpleRule[][];

/** What is needed to edit a box of rules. */
interface BoxEdit {
  box: readonly SimpleRule[];
  plan: PlanDocument;
  fields: readonly { id: SimpleRuleField; label: string }[];
  change: (box: SimpleRule[]) => void;
}

function isOrIsNot(rule: SimpleRule, change: (not: boolean) => void): HTMLElement {
  return makeDiv(
    'seg-toggle',
    [false, true].map((not) =>
      buildElement(
        'button',
        {
          class: rule.not === not ? 'seg-b on' : 'seg-b',
          type: 'button',
          'aria-pressed': String(rule.not === not),
          onClick: () => change(not),
        },
        not ? 'is not' : 'is',
      ),
    ),
  );
}

function ruleRow(rule: SimpleRule, at: number, { box, plan, fields, change }: BoxEdit): HTMLElement {
  const replace = (changes: Partial<SimpleRule>) => change(box.with(at, { ...rule, ...changes }));
  const field = buildRuleSelect('Field', fields, rule.field, (id) => {
    replace({ ...newSimpleRule(id as SimpleRuleField), not: rule.not });
  });
  const remove = makeButton('icon-btn rule-x', () => change(box.toSpliced(at, 1)), '×');
  remove.title = 'Remove this rule';
  remove.ariaLabel = remove.title;
  const choices = simpleRuleChoices(rule.field, plan);
  return makeDiv(
    'rule-row',
    makeDiv(
      'rule-line',
      field,
      isOrIsNot(rule, (not) => replace({ not })),
      remove,
    ),
    choices.length > 0 &&
      ruleChips(choices, rule.picks, (picks) => {
        // Every task has an impact level, so a rule without any level could never match.
        if (picks.length || rule.field !== 'impact') replace({ picks });
      }),
  );
}

function renderBox(edit: BoxEdit): HTMLElement {
  const { box, fields, change } = edit;
  const unused = fields.find(({ id }) => box.every((rule) => rule.field !== id)) ?? fields[0];
  return makeDiv(
    'rule-box',
    box.map((rule, at) => [at > 0 && makeSpan('rule-join', 'and'), ruleRow(rule, at, edit)]),
    makeButton('rule-add', () => change([...box, newSimpleRule(unused?.id)]), '+ And'),
  );
}

/**
 * Edits the rules of a column as boxes of short rules. A task must match all rules of at least one box. `onChange` is
 * called after each change, without empty boxes. The editor has no state of its own.
 */
export function renderSimpleRulesEditor(
  rules: readonly (readonly SimpleRule[])[],
  onChange: (rules: Boxes) => void,
  plan: PlanDocument,
): HTMLElement {
  const usesImpact = rules.some((box) => box.some(({ field }) => field === 'impact'));
  const fields = simpleRuleFields.filter(({ id }) => id !== 'impact' || usesImpact || impactEnabled(plan));
  const hand = (boxes: readonly (readonly SimpleRule[])[]) =>
    onChange(boxes.filter((box) => box.length > 0).map((box) => structuredClone([...box])));

  return makeDiv(
    'rules-editor',
    buildElement('p', { class: 'rules-say' }, describeSimpleRules(rules, plan)),
    rules.map((box, at) => [
      at > 0 && makeSpan('rule-join is-or', 'or'),
      renderBox({ box, plan, fields, change: (changed) => hand(rules.with(at, changed)) }),
    ]),
    // Its own first class lets it keep the focus, although the press changes its name and adds a similar button.
    makeButton(
      'rule-or rule-add',
      () => hand([...rules, [newSimpleRule()]]),
      rules.length ? '+ Or' : '+ Add a rule',
    ),
  );
}
