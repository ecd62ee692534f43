/*
 * Builds the panels for the board features that are not drawn as columns. Each panel takes the
 * store and the board, looks up the goal or project behind it and returns nothing when the board
 * is of the wrong kind or has nothing to tell. Larger parts, such as the measure and the plan of a
 * goal, come from the boardPieces registry. Most panels only read; the deadline field and the
 * template button write to the store.
 */
import './feature-panels.css';
import { boardPieces } from '#boards/board-pieces.ts';
import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { daysBetween, relativeDay, shortDayLabel } from '#foundation/dates.ts';
import { latest, recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import type { Goal, Project } from '#plan/document/goal-types.ts';
import { goalTasks } from '#plan/goals/goal-queries.ts';
import { tasksOnBoard } from '#plan/lists/board-tasks.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { renderSidebarPinAction } from '#shell/sidebar/link-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { actionButton, goalObjectActions, projectActions } from './goal-actions.ts';

/** The board whose feature is being drawn. */
export interface FeatureContext extends BoardRef {
  store: PlanStore;
}

/** Draws a feature. Returns nothing if there is nothing to show. */
export type FeaturePanel = (context: FeatureContext) => HTMLElement | null | undefined;

/**
 * Undefined for other kinds of boards and for a goal that is not in the plan. The panels use this
 * as their test for "goals only".
 */
const goalOf = ({ store, kind, id }: FeatureContext): Goal | undefined =>
  kind === 'goal' ? recordById(store.data.goals, id) : undefined;

const projectOf = ({ store, kind, id }: FeatureContext): Project | undefined =>
  kind === 'project' ? recordById(store.data.projects, id) : undefined;

const panel = (...content: Child[]) => makeDiv('feature-panel', content);
const lead = (text: string) => makeSpan('feature-lead', text);
const words = (title: string, text: string) => makeDiv('feature-words', lead(title), text);

function saveAsTemplate({ store }: FeatureContext, project: Project): HTMLElement | null {
  // A function, because the tasks are read twice: now for the number in the text, and again on the
  // click, when tasks may have been added or removed. The title is looked up afresh for the same
  // reason.
  const tasks = () => tasksOnBoard(store.data, 'project', project.id);
  const { length } = tasks();
  // A project without tasks has no shape to keep, so the button is left out.
  if (length === 0) return null;
  return actionButton(
    'Save as template',
    `Keeps these ${length} tasks as a shape you can run again. Days are stored relative to the first one, so it never arrives overdue.`,
    () => store.saveTemplate(latest(store.data.projects, project).title, tasks()),
  );
}

export const actionsPanel: FeaturePanel = (context) => {
  const { store, kind, id } = context;
  const goal = goalOf(context);
  const project = projectOf(context);
  // A goal or project that cannot be found gets no actions at all. A list passes without a lookup
  // and ends up with just the sidebar action.
  if (kind !== 'list' && !goal && !project) return undefined;
  return makeDiv(
    'obj-actions',
    goal && goalObjectActions(store, goal),
    project && [projectActions(store, project), saveAsTemplate(context, project)],
    renderSidebarPinAction(store, kind, id),
  );
};

export const planPanel: FeaturePanel = (context) => {
  const goal = goalOf(context);
  return goal && boardPieces.renderGoalPlan?.(context.store, goal);
};

export const assistantPanel: FeaturePanel = (context) => {
  // A context of nothing but spaces is trimmed to nothing and counts as not known.
  const known = goalOf(context)?.context?.trim();
  return known && experimentalOn(context.store.data) ? makeDiv('feature-words', known) : undefined;
};

export const checkInPanel: FeaturePanel = ({ store, kind, id }) =>
  kind !== 'list' && experimentalOn(store.data) ? boardPieces.checkInControl(store, kind, id) : undefined;

export const measurePanel: FeaturePanel = (context) => {
  const { store, id } = context;
  const goal = goalOf(context);
  // Without a goal this yields undefined. With one, the Milestones heading is drawn even if no
  // editor is registered.
  return (
    goal &&
    panel(
      boardPieces.renderGoalMeasure?.(goal, { store }),
      lead('Milestones'),
      boardPieces.renderMilestoneEditor?.(store, id),
    )
  );
};

/** The number of days until a day, or since then, in words. */
function timeLeft(day: DayKey): { text: string; isLate: boolean } {
  // Positive for days gone by and negative for days to come. On 10 March, 8 March gives 2 and
  // reads "2 days over"; 11 March gives -1 and is negated to read "1 day left".
  const past = daysBetween(day);
  if (past === 0) return { text: 'today', isLate: false };
  return past > 0
    ? { text: `${plural(past, 'day')} over`, isLate: true }
    : { text: `${plural(-past, 'day')} left`, isLate: false };
}

export const deadlinePanel: FeaturePanel = (context) => {
  const { store } = context;
  // At most one of the two lookups can succeed, since each tests the kind first. Lists give
  // neither and get no panel.
  const record = goalOf(context) ?? projectOf(context);
  if (!record) return undefined;
  const day = record.targetDate;
  if (day) {
    const { text, isLate } = timeLeft(day);
    // The year is cut from the front of the day key, so "2026-03-11" gives 2026. The relative day
    // is left out for today, where it would say the same thing twice.
    return makeDiv(
      'feature-deadline',
      buildElement('b', null, `${shortDayLabel(day)} ${day.slice(0, 4)}`),
      text !== 'today' && makeSpan('feature-note', relativeDay(day)),
      makeSpan(isLate ? 'is-late' : '', text),
    );
  }
  // The field appears only while there is no date. Once one is set, the branch above draws the
  // date as plain text.
  const field = buildElement('input', { class: 'cmp-input', type: 'date', 'aria-label': 'Deadline' });
  field.addEventListener('change', () =>
    store.setBoardDeadline(context.kind, context.id, field.value || null),
  );
  return makeDiv('feature-deadline', 'No date yet', field);
};

export const goalPanel: FeaturePanel = (context) => {
  const goal = goalOf(context);
  if (!goal) return undefined;
  const outcome = goal.outcome?.trim() ?? '';
  const why = goal.why?.trim();
  // An outcome that merely repeats the title is not shown. If there is no reason either, the panel
  // is absent.
  const says = outcome !== '' && outcome !== goal.title.trim();
  return says || why ? panel(says && words('The goal', outcome), why && words('Why', why)) : undefined;
};

export const googleTasksPanel: FeaturePanel = ({ store, kind, id }) => {
  const control = boardPieces.gtasksLinkControl?.(store, kind, id);
  return control && panel(control);
};

export const progressPanel: FeaturePanel = ({ store: { data }, kind, id }) => {
  // For a goal this includes the tasks of lists that serve it; for the other kinds it is the tasks
  // on the board itself.
  const all = kind === 'goal' ? goalTasks(data, { id }) : tasksOnBoard(data, kind, id);
  const tasks = all.filter(({ status }) => status !== 'released');
  const done = tasks.filter(({ status }) => status === 'done').length;
  // Dividing by 1 when there are no tasks gives 0 instead of NaN. 2 of 3 gives 67, and the bar
  // gets the rounded 0.67, so it agrees with the text.
  const percent = Math.round((done / (tasks.length || 1)) * 100);
  return panel(
    makeDiv(
      '',
      tasks.length === 0
        ? 'Nothing on it yet'
        : [
            progressBar(percent / 100),
            makeSpan('feature-note', `${done} of ${tasks.length} done · ${percent}%`),
          ],
    ),
  );
};
