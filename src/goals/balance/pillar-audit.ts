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

interface LeavingOut {
  /** Leaves the item out of the balance, or includes it again. Absent if the item can't be left out. */
  leaveOut?: (on: boolean) => void;
  isLeftOut?: boolean;
}

/**
 * The pillar picker of an item, and the button that leaves it out of the balance. Picking a pillar for an item that was
 * left out includes it again.
 */
function balancePillarPick(
  store: PlanStore,
  pillarId: string | null | undefined,
  onPick: (pillarId: string) => void,
  { leaveOut, isLeftOut = false }: LeavingOut = {},
): Child[] {
  const pick = (picked: string) => {
    store.batch(`Linked to ${pillarById(store.data, picked)?.name ?? ''}`, () => {
      if (isLeftOut) leaveOut?.(false);
      onPick(picked);
    });
  };
  return [
    buildPillarLinker(store, pillarId, pick),
    leaveOut && makeButton('mini-btn', () => leaveOut(!isLeftOut), isLeftOut ? 'Count it' : 'Leave out'),
  ];
}

function auditRow(record: string, name: Child, detail: Child, pick: readonly Child[]): HTMLElement {
  const words = makeSpan('', name);
  return buildElement(
    'li',
    { class: 'balance-row wrap-row', dataset: { record } },
    makeDiv('balance-words', words, detail && makeDiv('balance-facts', detail)),
    makeGroup('wrap-row', words.textContent, pick),
  );
}

/**
 * Lists the calendars, lists and tasks that count for no pillar. The person can choose a pillar for each, or leave it
 * out of the balance.
 */
export function renderPillarAudit(store: PlanStore): HTMLElement {
  const { calendars, lists, tasks, leftOut } = pillarAudit(store.data);

  const calendarRow = (source: CalendarSource, isLeftOut = false) => {
    const { id, pillarId } = source;
    const setPillar = (picked: string) => store.updateSource(id, { pillarId: picked });
    const leaveOut = (on: boolean) => store.updateSource(id, { offBalance: on || undefined });
    const pick = balancePillarPick(store, isLeftOut ? pillarId : null, setPillar, { leaveOut, isLeftOut });
    return auditRow(`source:${id}`, calendarName(source), isLeftOut && 'Calendar', pick);
  };
  const listRow = ({ list, board }: BalanceList, isLeftOut = false) => {
    const { id, name, pillarId } = list;
    const setPillar = (picked: string) => store.setListPillar(id, picked);
    const leaveOut = (on: boolean) => store.setListOffBalance(id, on);
    const pick = balancePillarPick(store, isLeftOut ? pillarId : null, setPillar, { leaveOut, isLeftOut });
    const label = board.glyph ? [renderGlyph(board.glyph), ' ', name] : name;
    return auditRow(`list:${id}`, label, isLeftOut && 'List', pick);
  };
  const taskRow = ({ id, title, scheduledFor }: Task) => {
    const pick = balancePillarPick(store, null, (picked) => store.setPillars('task', id, [picked]));
    return auditRow(`task:${id}`, title, scheduledFor && shortDayOrYear(scheduledFor), pick);
  };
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
