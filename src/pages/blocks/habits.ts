/*
 * Draws the habits of a page as rows and offers a button for a new one on a goal or project board.
 * The host's view and query decide the board. That choice sets which habits are candidates, and
 * the block's lens then narrows them. Registration at the end ties drawing and filter settings to
 * the `habits` kind.
 */
import { todayKey } from '#foundation/dates.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { lensRows } from '#pages/settings/filter-rows.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { dueHabits, isHabitTracking } from '#plan/habits/habit-rules.ts';
import { goalsOfHabit } from '#plan/links/record-links.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { habitMatchesFilter, isEmptyFilter } from '#plan/rules/task-filter.ts';
import { openScreen } from '#shell/openers.ts';
import { renderHabitUnit } from '#tasks/habits/habit-row.ts';
import { quietText } from './empty-block-text.ts';

function renderHabitsBlock({ store, block, host }: BlockContext): HTMLElement {
  const { data } = store;
  const board = host && boardHeader(store.data, host.page.view, host.page.query);
  if (board?.kind === 'list') {
    return quietText('A habit belongs to a goal or a project, so a plain list has none to show.');
  }
  const lens = block.config.lens as TaskLens | undefined;
  // Who names a list or goal gets its habits, also from another space.
  const named = new Set([...(lens?.lists ?? []), ...(lens?.goals ?? [])]);
  // Compares the habit's own list and its goals with the named ids. For example, a habit in list L
  // with goal G passes if the lens names either one.
  const isNamed = (habit: Habit) => [habit.listId ?? '', ...goalsOfHabit(habit)].some((id) => named.has(id));
  // On a board, the candidates are the tracking habits in their stored order, due today or not.
  // `filter` makes a new array, so `sort` leaves the stored one alone.
  const offered = board
    ? data.habits.filter(isHabitTracking).sort((a, b) => a.order - b.order)
    : dueHabits(data).filter((habit) => habitInSpace(data, habit) || isNamed(habit));
  const habits =
    lens && !isEmptyFilter(lens) ? offered.filter((habit) => habitMatchesFilter(data, habit, lens)) : offered;

  // The batch gives back the new habit, whose id the window needs, so it opens after the habit
  // exists.
  const addHabit = () => {
    const root = board?.kind === 'goal' ? { goalId: board.id } : { projectId: board?.id ?? null };
    const habit = store.batch('Added a habit', () => store.addHabit('New habit', root));
    openScreen('openHabitWindow', store, habit.id);
  };
  const addButton = board && makeButton('mini-btn', addHabit, '+ Habit');
  if (addButton) {
    addButton.title = `A new habit under ${board.name}. It opens so you can say what it is and how often.`;
  }
  return makeDiv(
    'dash-list',
    board && habits.length === 0 && quietText('No habits on this list yet.'),
    habits.map((habit) => renderHabitUnit(store, habit, todayKey())),
    addButton,
  );
}

registerBlockKinds({
  habits: {
    draw: renderHabitsBlock,
    followsBoard: true,
    settings: (context) => ({ filters: lensRows(context) }),
  },
});
