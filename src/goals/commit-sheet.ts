import './commit-sheet.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { defaultLaneNames } from '#plan/boards/lanes.ts';
import { categoryStatus } from '#plan/goals/goal-categories.ts';
import type { PlanStore } from '#store/plan-store.ts';

const newList = 'new';
const noList = '';

/** Opens a sheet that turns a someday goal into an active one, with its finish line, its target date and a list. */
export function openCommitSheet(store: PlanStore, goalId: string, afterCommit: () => void): void {
  const goal = recordById(store.data.goals, goalId);
  if (!goal) return;
  const { title, outcome, targetDate } = goal;

  const finishLine = textInput('e.g. Plans drawn and approved', outcome ?? '');
  const date = buildElement('input', { class: 'cmp-input', type: 'date', value: targetDate ?? '' });
  // The Inbox can't be linked to a goal.
  const lists = store
    .boards()
    .filter(
      ({ id, kind, goalId }) => kind === 'list' && !goalId && !recordById(store.data.lists, id)?.isDefault,
    );
  const workFrom = selectControl(
    'Work from',
    newList,
    [
      { id: newList, label: `New list: ${title}` },
      { id: noList, label: 'No list for now' },
      ...lists.map(({ id, name }) => ({ id, label: name })),
    ],
    () => {},
  );

  const commit = () => {
    const typed = finishLine.value.trim();
    const listId = workFrom.value;
    store.batch('Committed to the goal', () => {
      store.updateGoal(goalId, {
        ...categoryStatus('goal'),
        targetDate: date.value || null,
        ...(typed && { outcome: typed }),
      });
      if (listId === newList) store.addList(title, { servesGoalId: goalId, laneNames: defaultLaneNames });
      else if (listId !== noList) store.setBoardHome('list', listId, { kind: 'goal', id: goalId });
    });
    close();
    afterCommit();
  };
  finishLine.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    commit();
  });
  const named = (name: string, field: HTMLElement) => {
    field.ariaLabel = name;
    return buildElement('label', { class: 'commit-field' }, makeSpan('commit-name', name), field);
  };
  const close = openSheet({
    kind: 'commit-back',
    head: makeDiv('', makeSpan('commit-name', 'Commit to'), buildElement('h2', null, title)),
    body: [
      makeDiv(
        'commit-fields',
        named('Finish line', finishLine),
        named('Target date', date),
        named('Work from', workFrom),
      ),
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Not yet'),
        makeButton('mini-btn is-main', commit, 'Commit'),
      ),
    ],
    focus: finishLine,
  });
}
