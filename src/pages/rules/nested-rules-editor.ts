import './rules-editor.css';
import { Trigger, track } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { followedDiv, part } from '#foundation/ui/parts.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import type { FeedKind } from '#plan/feeds/feed-item.ts';
import { dateValueWords } from '#plan/rules/rule-dates.ts';
import { type RuleField, ruleFieldById, ruleFieldsFor } from '#plan/rules/rule-fields.ts';
import { isRuleGroup, newRuleGroup, type RuleNode, ruleValues } from '#plan/rules/rule-nodes.ts';
import { describeRule } from '#plan/rules/rule-sentences.ts';
import { maxRuleDepth, newRuleCondition, operatorWords, ruleOperators } from '#plan/rules/rules.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import { ruleChips } from './rule-chips.ts';
import { buildRuleSelect } from './rule-select.ts';

export interface NestedRulesOptions {
  data: PlanDocument;
  rules: RuleGroup;
  /** The kinds of items whose fields are offered. If empty, those of tasks are. */
  kinds: readonly FeedKind[];
  /** How deeply groups can be nested, counting the outermost one. */
  maxDepth?: number;
  /** Called with the rules after every change. */
  onChange: (rules: RuleGroup) => void;
}

/** The state of an editor. Its rules are changed in place, and then `changed` is called. */
interface Editing {
  plan: PlanDocument;
  fields: readonly RuleField[];
  maxDepth: number;
  changed: () => void;
}

/** The days that a rule can refer to. */
const ruleDateChoices = [
  'view',
  'today',
  'tomorrow',
  'next7',
  'thisWeek',
  'nextWeek',
  'thisMonth',
  'past',
].map((id) => ({ id, label: dateValueWords[id] ?? id }));

const matches = [
  { id: 'all', label: 'All of', hint: 'Everything below has to be true.', join: 'and' },
  { id: 'any', label: 'Any of', hint: 'Any one of these is enough.', join: 'or' },
] as const;

function toggle(label: string, hint: string, isOn: boolean, onClick: () => void): HTMLButtonElement {
  return buildElement(
    'button',
    {
      class: isOn ? 'seg-b on' : 'seg-b',
      type: 'button',
      title: hint,
      'aria-pressed': String(isOn),
      onClick,
    },
    label,
  );
}

const hintText = (text: string) => makeSpan('rule-hint', text);

type ValueEditor = (editing: Editing, field: RuleField, condition: RuleCondition) => Child;

/** The control for the value of a condition, by the kind of its field. */
const valueEditors: Readonly<Record<RuleField['kind'], ValueEditor>> = {
  bool: () => null,
  set({ plan, changed }, field, condition) {
    const choices = field.choices?.(plan) ?? [];
    if (!choices.length) return hintText(`no ${field.label.toLowerCase()}s yet`);
    const picked = ruleValues(condition.value);
    const chips = ruleChips(choices, picked, (ids) => {
      condition.value = ids;
      changed();
    });
    return [chips, picked.length === 0 && hintText('nothing chosen yet — this matches everything')];
  },
  text({ changed }, field, condition) {
    const input = buildElement('input', {
      class: 'cmp-input',
      type: 'text',
      value: String(condition.value ?? ''),
      placeholder: 'words in the title',
      'aria-label': field.label,
      spellcheck: 'false',
      onChange: () => {
        condition.value = input.value;
        changed();
      },
    });
    return input;
  },
  number({ changed }, field, condition) {
    const input = buildElement('input', {
      class: 'cmp-input rule-number',
      type: 'number',
      min: '0',
      value: String(condition.value ?? 0),
      'aria-label': field.label,
      onChange: () => {
        condition.value = Number(input.value) || 0;
        changed();
      },
    });
    return [input, hintText(field.id === 'estimate' ? 'minutes' : 'days')];
  },
  date({ changed }, { label }, condition) {
    if (condition.op === 'dated' || condition.op === 'undated') return null;
    const value = String(condition.value ?? '');
    // The first choice would look chosen although nothing is, so an empty one is added before it.
    const choices = value ? ruleDateChoices : [{ id: '', label: 'Pick a day' }, ...ruleDateChoices];
    return buildRuleSelect(label, choices, value, (picked) => {
      condition.value = picked;
      changed();
    });
  },
};

function renderConditionEditor(editing: Editing, condition: RuleCondition): HTMLElement {
  const { fields, changed } = editing;
  const field = ruleFieldById(condition.field);
  const isOrphan = !fields.some(({ id }) => id === condition.field);
  const offered = isOrphan ? [field ?? { id: condition.field, label: condition.field }, ...fields] : fields;
  const fieldSelect = buildRuleSelect(
    'Field',
    offered,
    condition.field,
    (id) => {
      const { op, value } = newRuleCondition(id);
      Object.assign(condition, { field: id, op, value });
      if (value === undefined) delete condition.value;
      changed();
    },
    field?.hint,
  );
  if (!field) return makeDiv('rule-cond is-orphan', fieldSelect, hintText('this field no longer exists'));

  const operators = ruleOperators[field.kind].map((id) => ({ id, label: operatorWords[id] ?? id }));
  const operatorSelect = buildRuleSelect(
    `${field.label}: how it is compared`,
    operators,
    condition.op,
    (op) => {
      condition.op = op;
      changed();
    },
  );
  return makeDiv(
    isOrphan ? 'rule-cond is-orphan' : 'rule-cond',
    fieldSelect,
    operatorSelect,
    valueEditors[field.kind](editing, field, condition),
    isOrphan && hintText('kept from when this feed pulled something else — still works'),
  );
}

function renderRuleGroupEditor(
  editing: Editing,
  group: RuleGroup,
  depth: number,
  removeGroup?: HTMLElement,
): HTMLElement {
  const { fields, maxDepth, changed } = editing;
  const join = matches.find(({ id }) => id === group.match)?.join;
  const add = (node: RuleNode) => {
    group.rules.push(node);
    changed();
  };
  const line = (node: RuleNode, at: number) => {
    const removeIt = () => {
      group.rules = group.rules.filter((other) => other !== node);
      changed();
    };
    const remove = removeButton('Remove this rule', removeIt, {
      className: 'icon-btn rule-x',
      title: 'Remove this',
    });
    return makeDiv(
      'rule-node',
      at > 0 && makeSpan('rule-join', join),
      isRuleGroup(node)
        ? renderRuleGroupEditor(editing, node, depth + 1, remove)
        : [renderConditionEditor(editing, node), remove],
    );
  };

  const element = makeDiv(
    group.not ? 'rule-group is-negated' : 'rule-group',
    makeDiv(
      'rule-group-head',
      makeDiv(
        'seg-toggle',
        matches.map(({ id, label, hint }) =>
          toggle(label, hint, group.match === id, () => {
            if (group.match === id) return;
            group.match = id;
            changed();
          }),
        ),
      ),
      makeDiv(
        'seg-toggle',
        toggle('Not', 'Flip the whole group: keep what does NOT answer it.', Boolean(group.not), () => {
          if (group.not) delete group.not;
          else group.not = true;
          changed();
        }),
      ),
      removeGroup,
    ),
    group.rules.map(line),
    makeDiv(
      'rule-adds',
      makeButton(
        'text-btn is-adder rule-add',
        () => add(newRuleCondition(fields[0]?.id ?? 'board')),
        '+ Condition',
      ),
      depth < maxDepth &&
        makeButton(
          'text-btn is-adder rule-add',
          () => add(newRuleGroup(group.match === 'all' ? 'any' : 'all')),
          '+ Group',
        ),
    ),
  );
  element.dataset.depth = String(depth);
  return element;
}

/** Edits a tree of rules. Its groups require all or any of their rules, and its conditions compare fields. */
export function renderNestedRulesEditor(options: NestedRulesOptions): HTMLElement {
  const { data: plan, kinds, maxDepth = maxRuleDepth, onChange } = options;
  const rules = structuredClone(options.rules);
  const changes = new Trigger();
  const editing: Editing = {
    plan,
    fields: visibleFieldOptions(plan, ruleFieldsFor(kinds.length ? kinds : ['task'])),
    maxDepth,
    changed: () => {
      changes.note();
      onChange(structuredClone(rules));
    },
  };
  // Two parts that are redrawn separately. The description is updated even while a field of the rules has the focus.
  return followedDiv('rules-editor', () => [
    part('words', () => {
      track(changes);
      return buildElement('p', { class: 'rules-say' }, describeRule(plan, rules));
    }),
    part('rules', () => {
      track(changes);
      return makeDiv('rules-tree', renderRuleGroupEditor(editing, rules, 1));
    }),
  ]);
}
