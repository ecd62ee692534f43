import '#boards/board-column.css';
import '#boards/strip/list-columns.css';
import {
  foldColumnButton,
  headAddButton,
  headButton,
  moveColumnButton,
  removeColumnButton,
  ruleChip,
} from '#boards/board-column.ts';
import { takeByKeys } from '#boards/strip/keys.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { noDropReason } from '#plan/boards/column-groupings.ts';
import { columnRuleLabel, laneRuleOf, laneTakesTasks } from '#plan/boards/column-rules.ts';
import { keepsWhatIsPutIn } from '#plan/boards/lane-placement.ts';
import { keepsColumnText } from '#plan/boards/own-columns.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { SharedColumnMemory } from './page-hooks.ts';
import { sharedTaskDrag } from './shared-task-row.ts';

const refusalMs = 2_600;

/** A column of a shared board. Actions that the person isn't allowed to do are absent. */
export interface SharedColumn {
  key: string;
  label: string;
  rule: string | null;
  rows: readonly HTMLElement[];
  /** Whether the columns are one below the other. */
  down?: boolean;
  /** Remembers whether the column is folded. Without it, the column can't be folded. */
  mem?: SharedColumnMemory;
  /** Opens the sheet for a new task in this column. */
  create?: (() => void) | undefined;
  settings?: ((anchor: HTMLElement) => void) | undefined;
  move?: ((step: -1 | 1) => void) | undefined;
  remove?: (() => void) | undefined;
}

function columnActions({ label, down, settings, move, remove }: SharedColumn): HTMLElement | undefined {
  if (!settings && !move && !remove) return undefined;
  const gear = headButton(
    'bcol-gear',
    `${label} Column Settings`,
    () => settings?.(gear),
    buildIcon(iconPaths.gear, 14),
  );
  const [back, on] = down
    ? (['Move this section up', 'Move this section down'] as const)
    : (['Move this column left', 'Move this column right'] as const);
  return makeDiv(
    'bcol-acts',
    settings && gear,
    makeDiv(
      'bcol-more',
      move && [
        moveColumnButton(back, () => move(-1), down ? '↑' : '‹'),
        moveColumnButton(on, () => move(1), down ? '↓' : '›'),
      ],
      remove && removeColumnButton(label, remove),
    ),
  );
}

/** One column of a shared board. */
export function renderSharedColumn(column: SharedColumn): HTMLElement {
  const { key, label, rule, rows, mem, create, settings, move, remove } = column;
  const isFolded = mem?.has('folded', key) ?? false;
  const marks = ['bcol', rows.length === 0 && 'is-empty', isFolded && 'is-folded'];
  return buildElement(
    'section',
    {
      class: marks.filter(Boolean).join(' '),
      dataset: { column: key, record: `column:${key}` },
      'aria-label': label,
    },
    buildElement(
      'header',
      { class: 'bcol-head' },
      mem && foldColumnButton(label, isFolded, () => mem.set('folded', key, !isFolded)),
      // On a touch screen, focusing the name shows the buttons that have no space beside it.
      buildElement('h2', { class: 'bcol-label', tabIndex: move || remove ? -1 : undefined }, label),
      create && headAddButton('Task', label, create),
      rule && ruleChip(label, columnRuleLabel(rule), settings),
      columnActions(column),
    ),
    makeDiv('bcol-body', makeDiv('bcol-rows task-rows', rows)),
  );
}

/** Why nobody can put a task into this lane, which may keep its column. Undefined if that is possible. */
export function whyClosed(lane: Lane, keepsColumn: boolean): string | undefined {
  if (keepsColumn && keepsWhatIsPutIn(lane)) return keepsColumnText;
  return laneTakesTasks(lane) ? undefined : noDropReason('column', laneRuleOf(lane) ?? '');
}

/** Whether people who can create tasks can do so in this lane. */
export function offersNewTasks(lane: Lane): boolean {
  return laneRuleOf(lane) !== 'done' && laneTakesTasks(lane);
}

/**
 * Lets shared tasks be dropped on a column, or moved there by keys. `take` returns false if the person isn't allowed to
 * do that, or if nobody can: `closed` then says why.
 */
export function sharedDropTarget(
  column: HTMLElement,
  take: (recordId: string) => boolean,
  label: string,
  closed: (recordId: string) => string | undefined,
): void {
  const refuse = (why?: string) => {
    if (why) showPlainToast(why);
    else showLightToast(`Only people who can edit can move a task to ${label}.`, refusalMs);
  };
  bindDropTarget(column, {
    kind: sharedTaskDrag,
    drop: ({ id }) => {
      if (!take(id)) refuse(closed(id));
    },
  });
  takeByKeys(column, ({ id }) => {
    if (take(id)) return true;
    const why = closed(id);
    // Going on to the next column could mark the task done.
    if (why && why !== keepsColumnText) return false;
    refuse(why);
    return 'refused';
  });
}
