import './column-settings.css';
import { reactive } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { effect } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { renderNestedRulesEditor } from '#pages/rules/nested-rules-editor.ts';
import { renderSimpleRulesEditor } from '#pages/rules/simple-rules-editor.ts';
import { columnRuleLabel, columnRules, filterRule } from '#plan/boards/column-rules.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import { newRuleGroup } from '#plan/rules/rule-nodes.ts';
import { groupToSimpleRules, simpleRulesToGroup } from '#plan/rules/simple-rules.ts';
import { closeAnchoredPop, openAnchoredPop, openPopSheet } from './anchored-pop.ts';
import { optionButtons } from './option-buttons.ts';

/** The column whose settings are open, and the functions that change it. */
export interface ColumnSettingsSpec {
  name: string;
  /** The rule by which the column fills itself, or null if it is filled by hand. */
  rule: string | null;
  word?: 'Column' | 'Segment';
  filter?: RuleGroup | undefined;
  data?: PlanDocument;
  setFilter?: (filter: RuleGroup) => void;
  rename: (name: string) => void;
  /** Is also given the filter to go on with if the rule is "filter". The plan may have dropped it with another rule. */
  setRule: (rule: string | null, filter: RuleGroup | undefined) => void;
  /** Absent if the column can't be removed. */
  remove?: (() => void) | undefined;
  /** Whether the column must follow a rule, because it can't be filled by hand. */
  smartOnly?: boolean;
}

const usualWidth = 300;
const widthWithRules = 440;
/** The id of the choice without a rule. */
const byHand = '';

/**
 * Opens the settings of a column: its name, its rule, and the button that removes it. They open beside a control, or as
 * a sheet on a phone.
 */
export function openColumnSettings(anchor: HTMLElement, spec: ColumnSettingsSpec): void {
  const { word = 'Column', data, setFilter, smartOnly, remove } = spec;
  const shown = reactive({ name: spec.name, rule: spec.rule, filter: spec.filter });
  const box = makeDiv('column-settings');
  const onPhone = isPhoneWidth();

  const widthNow = () => (shown.rule === filterRule ? widthWithRules : usualWidth);

  const nameInput = () => {
    const input = textInput('', shown.name);
    input.ariaLabel = 'Name';
    input.addEventListener('change', () => {
      const typed = input.value.trim();
      if (!typed || typed === shown.name) {
        input.value = shown.name;
        return;
      }
      shown.name = typed;
      spec.rename(typed);
    });
    input.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' && !event.isComposing) input.blur();
    });
    takeEscape(input, () => {
      const isTyped = input.value !== shown.name;
      input.value = shown.name;
      return isTyped;
    });
    return input;
  };

  const filterEditor = (store: (filter: RuleGroup) => void, plan: PlanDocument) => {
    const keep = (next: RuleGroup) => {
      shown.filter = next;
      store(next);
    };
    const { filter } = shown;
    const simple = groupToSimpleRules(filter);
    if (simple) return renderSimpleRulesEditor(simple, (rules) => keep(simpleRulesToGroup(rules)), plan);
    return [
      makeDiv('pop-note', 'Made with the old rules editor.'),
      makeButton('mini-btn', () => keep(simpleRulesToGroup([])), 'Start over with simple rules'),
      renderNestedRulesEditor({
        data: plan,
        rules: filter ?? newRuleGroup(),
        kinds: ['task'],
        maxDepth: 2,
        onChange: keep,
      }),
    ];
  };

  effect(box, () => {
    const { name, rule } = shown;
    if (!onPhone) box.style.width = `${Math.min(widthNow(), window.innerWidth - 16)}px`;
    const choices = [
      ...(smartOnly ? [] : [{ id: byHand, label: 'Tasks you put here' }]),
      ...columnRules.map(({ id, label }) => ({ id, label })),
      ...(setFilter && data ? [{ id: filterRule, label: columnRuleLabel(filterRule) }] : []),
    ];
    const pick = (id: string) => {
      shown.rule = id || null;
      spec.setRule(shown.rule, shown.filter);
    };
    setChildren(
      box,
      buildElement('h2', { class: 'pop-title' }, `${name} ${word} Settings`),
      buildElement('label', { class: 'pop-field' }, makeDiv('pop-label', 'Name'), nameInput()),
      makeDiv(
        'pop-field',
        makeDiv('pop-label', 'Shows'),
        optionButtons('Shows', choices, rule ?? byHand, pick),
      ),
      rule === filterRule &&
        setFilter &&
        data &&
        makeDiv('column-settings-rules', filterEditor(setFilter, data)),
      (remove || onPhone) &&
        makeDiv(
          'pop-foot',
          remove &&
            makeButton(
              'mini-btn is-danger',
              () => {
                remove();
                closeAnchoredPop();
              },
              `Delete ${word.toLowerCase()}`,
            ),
          onPhone && makeButton('mini-btn is-main', closeAnchoredPop, 'Close'),
        ),
    );
  });
  if (onPhone) openPopSheet(box);
  else openAnchoredPop(anchor, box, widthNow());
  box.ariaLabel = `${spec.name} ${word} Settings`;
}
