import { optionButtons } from '#boards/option-buttons.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { columnRules } from '#plan/boards/column-rules.ts';
import type { ColumnRow, ColumnsSectionModel } from './group-sort-model.ts';

/** What this section needs from the editor around it. */
export interface ColumnsSectionActions {
  /** Whether the list of new smart columns is open. */
  isAdding: boolean;
  /** Whether the editor was opened to add a column that is filled by hand. */
  wantsCustom: boolean;
  toggleAdding: () => void;
  /** Runs an action and closes the list of new columns. */
  run: (action: () => void) => void;
  /** Closes the whole editor and runs an action that continues on the page. */
  closeAndRun: (action: () => void) => void;
}

function columnRow(
  { id, name, sub, off }: ColumnRow,
  { word, settings }: ColumnsSectionModel,
  { closeAndRun }: ColumnsSectionActions,
): HTMLElement {
  const title = `${name} ${word} Settings`;
  return makeDiv(
    off ? 'columns-row is-off' : 'columns-row',
    makeSpan('one-line', name),
    sub && makeSpan('option-hint', sub),
    settings &&
      !off &&
      buildElement(
        'button',
        {
          class: 'icon-btn',
          type: 'button',
          title,
          'aria-label': title,
          onClick: () => closeAndRun(() => settings(id)),
        },
        buildIcon(iconPaths.gear, 13),
      ),
  );
}

function part(title: string, ...children: Child[]): HTMLElement {
  return makeDiv('columns-part', makeDiv('pop-label', title), children);
}

const note = (text: string | undefined) => text && makeDiv('pop-note', text);

function smartChoices(model: ColumnsSectionModel, { run, closeAndRun }: ColumnsSectionActions): HTMLElement {
  const { defaultOk, habitsOk, addRule, addDone, addFilter } = model;
  const isOffered = (rule: string) =>
    rule !== 'done' && (rule !== 'default' || defaultOk) && (rule !== 'habits' || habitsOk);
  const choices = [
    ...columnRules
      .filter(({ id }) => isOffered(id))
      .map(({ id, label }) => ({
        id,
        label,
        hint: id === 'default' ? 'everything else' : undefined,
        add: () => run(() => addRule(id)),
      })),
    ...(addDone
      ? [{ id: 'done', label: 'Done tasks', hint: 'marks tasks done', add: () => run(addDone) }]
      : []),
    { id: 'filter', label: 'Advanced…', hint: 'combine your own rules', add: () => closeAndRun(addFilter) },
  ];
  const list = optionButtons(`Add smart ${model.word.toLowerCase()}`, choices, undefined, (picked) =>
    choices.find(({ id }) => id === picked)?.add(),
  );
  list.classList.add('columns-choices');
  for (const button of list.querySelectorAll('button')) button.removeAttribute('aria-pressed');
  return list;
}

/** The columns of a view: those filled by hand, those from a grouping, and those that follow a rule. */
export function renderColumnsSection(
  model: ColumnsSectionModel,
  actions: ColumnsSectionActions,
): HTMLElement {
  const { custom, autos, auto, smart, useSmart, addCustom } = model;
  const { isAdding, wantsCustom, toggleAdding, run, closeAndRun } = actions;
  const word = model.word.toLowerCase();
  const rowsOf = (rows: readonly ColumnRow[]) => rows.map((row) => columnRow(row, model, actions));
  const adder = makeButton(
    isAdding ? 'text-btn is-adder rule-add on' : 'text-btn is-adder rule-add',
    toggleAdding,
    `+ Add smart ${word}`,
  );
  adder.ariaExpanded = String(isAdding);

  return makeDiv(
    'columns-section',
    custom &&
      part(
        `Custom ${word}s`,
        note(model.customNote),
        rowsOf(custom),
        addCustom &&
          makeButton(
            wantsCustom ? 'text-btn is-adder rule-add is-wanted' : 'text-btn is-adder rule-add',
            () => closeAndRun(addCustom),
            `+ Add custom ${word}`,
          ),
      ),
    part(
      `Auto ${word}s from`,
      optionButtons(
        `Auto ${word}s from`,
        [{ id: '', label: 'None' }, ...autos.map(({ id, label }) => ({ id, label }))],
        auto,
        (id) => run(() => model.setAuto(id)),
      ),
    ),
    smart &&
      part(
        `Smart ${word}s`,
        note(model.smartNote),
        smart.length ? rowsOf(smart) : note('None yet.'),
        useSmart &&
          smart.length > 0 &&
          smart.every(({ off }) => off) &&
          makeButton('text-btn is-adder rule-add', () => run(useSmart), `Use these smart ${word}s`),
        adder,
        isAdding && smartChoices(model, actions),
      ),
  );
}
