import './rules-editor.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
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

/** What is needed to edit a box of rules. It is changed in place, and then `changed` is called. */
interface BoxEdit {
  box: SimpleRule[];
  plan: PlanDocument;
  fields: readonly { id: SimpleRuleField; label: string }[];
  changed: () => void;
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

function ruleRow(rule: SimpleRule, { box, plan, fields, changed }: BoxEdit): HTMLElement {
  const replace = (changes: Partial<SimpleRule>) => {
    Object.assign(rule, changes);
    changed();
  };
  const field = buildRuleSelect('Field', fields, rule.field, (id) => {
    replace({ ...newSimpleRule(id as SimpleRuleField), not: rule.not });
  });
  const removeIt = () => {
    box.splice(box.indexOf(rule), 1);
    changed();
  };
  const title = 'Remove this rule';
  const remove = removeButton(title, removeIt, { className: 'icon-btn rule-x', title });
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
  const { box, fields, changed } = edit;
  const unused = fields.find(({ id }) => box.every((rule) => rule.field !== id)) ?? fields[0];
  const add = () => {
    box.push(newSimpleRule(unused?.id));
    changed();
  };
  return makeDiv(
    'rule-box',
    box.map((rule, at) => [at > 0 && makeSpan('rule-join', 'and'), ruleRow(rule, edit)]),
    makeButton('text-btn is-adder rule-add', add, '+ And'),
  );
}

/**
 * Edits the rules of a column as boxes of short rules. A task must match all rules of at least one box. `onChange` is
 * called after each change, without empty boxes, and the editor is then drawn again.
 */
export function renderSimpleRulesEditor(
  rules: readonly (readonly SimpleRule[])[],
  onChange: (rules: SimpleRule[][]) => void,
  plan: PlanDocument,
): HTMLElement {
  const usesImpact = rules.some((box) => box.some(({ field }) => field === 'impact'));
  const fields = simpleRuleFields.filter(({ id }) => id !== 'impact' || usesImpact || impactEnabled(plan));
  const boxes = rules.map((box) => structuredClone([...box]));
  const changed = () => onChange(structuredClone(boxes.filter((box) => box.length > 0)));
  const addBox = () => {
    boxes.push([newSimpleRule()]);
    changed();
  };

  return makeDiv(
    'rules-editor',
    buildElement('p', { class: 'rules-say' }, describeSimpleRules(rules, plan)),
    boxes.map((box, at) => [
      at > 0 && makeSpan('rule-join is-or', 'or'),
      renderBox({ box, plan, fields, changed }),
    ]),
    // Its own first class lets it keep the focus, although the press changes its name and adds a similar button.
    makeButton('text-btn is-adder rule-or rule-add', addBox, rules.length ? '+ Or' : '+ Add a rule'),
  );
}
