import { shortDayOrYear } from '#foundation/dates.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeGroup,
  makeSpan,
} from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { emptyText, sectionHead } from '#foundation/ui/page-text.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type BalanceList, pillarAudit } from '#plan/goals/balance.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { buildPillarLinker } from '#tasks/pillar-chips.ts';

const mostTasks = 25;

/** A row of the audit. */
interface AuditItem {
  record: string;
  name: Child;
  detail?: Child;
  pillarId?: string | null | undefined;
  setPillar: (pillarId: string) => void;
  isLeftOut?: boolean;
  /** Leaves the item out of the balance, or includes it again. Absent if the item can't be left out. */
  leaveOut?: (on: boolean) => void;
}

/**
 * An item with its pillar picker, and the button that leaves it out of the balance. Picking a pillar for an item that was
 * left out includes it again.
 */
function auditRow(store: PlanStore, item: AuditItem): HTMLElement {
  const { record, name, detail, pillarId, setPillar, isLeftOut = false, leaveOut } = item;
  const pick = (picked: string) => {
    store.batch(`Linked to ${pillarById(store.data, picked)?.name ?? ''}`, () => {
      if (isLeftOut) leaveOut?.(false);
      setPillar(picked);
    });
  };
  const words = makeSpan('', name);
  return buildElement(
    'li',
    { class: 'balance-row', dataset: { record } },
    makeDiv('balance-words', words, detail && makeDiv('balance-facts', detail)),
    makeGroup(
      'balance-pick',
      words.textContent,
      buildPillarLinker(store, pillarId, pick),
      leaveOut && makeButton('mini-btn', () => leaveOut(!isLeftOut), isLeftOut ? 'Count it' : 'Leave out'),
    ),
  );
}

/**
 * Lists the calendars, lists and tasks that count for no pillar. The person can choose a pillar for each, or leave it
 * out of the balance.
 */
export function renderPillarAudit(store: PlanStore): HTMLElement {
  const { calendars, lists, tasks, leftOut } = pillarAudit(store.data);

  const calendarRow = (source: CalendarSource, isLeftOut = false) => {
    const { id } = source;
    return auditRow(store, {
      record: `source:${id}`,
      name: calendarName(source),
      detail: isLeftOut ? 'Calendar' : undefined,
      pillarId: isLeftOut ? source.pillarId : null,
      setPillar: (pillarId) => store.updateSource(id, { pillarId }),
      isLeftOut,
      leaveOut: (on) => store.updateSource(id, { offBalance: on || undefined }),
    });
  };
  const listRow = ({ list, board }: BalanceList, isLeftOut = false) => {
    const { id, name } = list;
    return auditRow(store, {
      record: `list:${id}`,
      name: board.glyph ? [renderGlyph(board.glyph), ' ', name] : name,
      detail: isLeftOut ? 'List' : undefined,
      pillarId: isLeftOut ? list.pillarId : null,
      setPillar: (pillarId) => store.setListPillar(id, pillarId),
      isLeftOut,
      leaveOut: (on) => store.setListOffBalance(id, on),
    });
  };
  const taskRow = ({ id, title, scheduledFor }: Task) =>
    auditRow(store, {
      record: `task:${id}`,
      name: title,
      detail: scheduledFor && shortDayOrYear(scheduledFor),
      setPillar: (pillarId) => store.setPillars('task', id, [pillarId]),
    });
  const group = (title: string, rows: readonly HTMLElement[]) =>
    rows.length > 0 && [
      buildElement('h3', { class: 'balance-group' }, title),
      buildElement('ul', null, rows),
    ];

  const more = tasks.length - mostTasks;
  const isClean = calendars.length + lists.length + tasks.length === 0;
  return buildElement(
    'section',
    { class: 'balance-part' },
    sectionHead('Pillar audit'),
    group(
      'Calendars',
      calendars.map((source) => calendarRow(source)),
    ),
    group(
      'Lists',
      lists.map((list) => listRow(list)),
    ),
    group('Tasks', tasks.slice(0, mostTasks).map(taskRow)),
    more > 0 && makeDiv('balance-more', `${more} more ${more === 1 ? 'task' : 'tasks'}`),
    isClean && emptyText('Everything is in a pillar.'),
    group('Left out', [
      ...leftOut.calendars.map((source) => calendarRow(source, true)),
      ...leftOut.lists.map((list) => listRow(list, true)),
    ]),
  );
}
