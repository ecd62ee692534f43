/*
 * Builds the settings rows of a progress block. The stored source is first reduced to goal, list
 * or set by hand, and that result decides which rows follow: a percentage, or a record to follow
 * and two switches for the words under the bar.
 */
import { numberField, recordRow, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';

const sources = [
  { id: 'goal', label: 'Goal' },
  { id: 'tasks', label: 'List' },
] as const;

const byHand = { id: 'manual', label: 'Set by hand' } as const;

/** The settings for whose progress a block shows, and in which words. */
export function progressSettingsRows({ store, block, write }: BlockSettingsContext): BlockSettingsRows {
  const { source, value, listId, goalId, showNumbers, showDate } = block.config;
  // `vision` counts as a goal, and a missing or unknown source counts as a list.
  const looksAt =
    source === 'goal' || source === 'vision' ? 'goal' : source === 'manual' ? 'manual' : 'tasks';
  const isGoal = looksAt === 'goal';
  // Setting by hand is offered only to a block that already uses it. Once another source is
  // picked, the choice is gone from the row.
  const choices = looksAt === 'manual' ? [...sources, byHand] : sources;
  const sourceRow = selectRow('Looks at', looksAt, choices, (picked) => write({ source: picked }));
  if (looksAt === 'manual') {
    // A missing value or one that is no number starts at 0, and an emptied field counts as 0 too.
    const percent = numberField('Percent', Number(value) || 0, { min: 0, max: 100, empty: 0 }, (typed) =>
      write({ value: typed }),
    );
    return { content: [sourceRow, settingsRow('Percent', percent)] };
  }
  // The switches are on unless `false` is stored, so a flip on a fresh block writes `false`.
  const shown = (label: string, key: string, isOn: boolean, title: string) =>
    switchRow({
      label,
      on: isOn,
      onWord: 'Shown',
      offWord: 'Hidden',
      title,
      flip: () => write({ [key]: !isOn }),
    });
  // Lists are labelled by `name` and goals by `title`; both take the shape that `recordRow` is
  // given.
  const lists = store.data.lists.map(({ id, name }) => ({ id, label: name }));
  const goals = store.data.goals.map(({ id, title }) => ({ id, label: title }));
  return {
    content: [
      sourceRow,
      isGoal
        ? recordRow('Goal', goalId, 'Pick a goal', goals, (id) => write({ goalId: id }))
        : recordRow('List', listId, 'This page’s list', lists, (id) => write({ listId: id })),
      shown(
        isGoal ? 'Start, now, target' : 'Done of total',
        'showNumbers',
        showNumbers !== false,
        isGoal ? 'The measure under the bar.' : 'How many tasks are done out of how many.',
      ),
      shown(isGoal ? 'Target date' : 'Deadline', 'showDate', showDate !== false, 'The date it is due.'),
    ],
  };
}
