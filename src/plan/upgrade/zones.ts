import { recordById } from '#foundation/records.ts';
import { holdsTime, isUsablePreference, type SchedulingRule } from '#plan/calendar/scheduling-preferences.ts';
import { movedByWindow, zoneWindows } from '#plan/calendar/zone-hours.ts';
import { doNotScheduleZone, weekOrderKey } from '#plan/calendar/zones.ts';
import type { BoardFields } from '#plan/document/board-types.ts';
import type { TimeBlock, ZoneWindow } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { LegacySchedule } from '#plan/document/settings-types.ts';
import type { SchedulingPreference } from '#plan/document/task-types.ts';

// A Monday. Zones with windows are held every week, so their first day doesn't matter.
const firstDay = '2026-01-05';

const foldedHues = [214, 160, 4, 258, 28, 330, 92, 294] as const;

/**
 * Brings the dedicated zones of a plan into their present form: it gives them weekly windows, turns older scheduling
 * preferences into zones, and adds the Do not schedule zone. Changes the plan; a second run finds nothing to do.
 */
export function migrateTimeBlocks(plan: PlanDocument): void {
  plan.timeBlocks ??= [];
  for (const zone of plan.timeBlocks) giveWindows(zone);
  foldPreferences(plan, plan.timeBlocks);
  if (!doNotScheduleZone(plan)) plan.timeBlocks.push(makeDoNotScheduleZone(plan.settings.schedule));
}

/**
 * Gives a repeating zone weekly windows. A zone that ends on a day stays as it is, because earlier versions would hold
 * its windows for ever.
 */
function giveWindows(zone: TimeBlock): void {
  if (zone.windows || !zone.repeat?.length || zone.until) return;
  zone.windows = zoneWindows(zone);
  if (zone.moved) zone.moved = movedByWindow(zone.moved);
}

/** Makes the Do not schedule zone from the older limits of the day, and removes those limits. */
function makeDoNotScheduleZone(schedule: LegacySchedule | undefined): TimeBlock {
  const { dayFrom, dayTo, blocked = [] } = schedule ?? {};
  const start = dayTo && dayTo !== '24:00' ? dayTo : '21:00';
  const end = dayFrom && dayFrom !== '00:00' ? dayFrom : '07:00';
  const nights = [0, 1, 2, 3, 4, 5, 6].map((day) => ({ id: `n${day}`, day, start, end }));
  if (schedule) {
    delete schedule.dayFrom;
    delete schedule.dayTo;
    delete schedule.blocked;
  }
  return {
    id: 'zone-dns',
    name: 'Do not schedule',
    hue: 220,
    dns: true,
    date: firstDay,
    start,
    end,
    repeat: [],
    windows: [...nights, ...windowsOf(blocked, 'b')],
    boardIds: [],
    pillarIds: [],
  };
}

function windowsOf(windows: SchedulingPreference['windows'], prefix: string): ZoneWindow[] {
  return windows.flatMap((window, index) =>
    holdsTime(window)
      ? window.days.map((day) => ({
          id: `${prefix}${index}-${day}`,
          day,
          start: window.from,
          end: window.to,
        }))
      : [],
  );
}

/** A goal, project or list, together with the list that holds its tasks. */
interface FoldedBoard {
  record: BoardFields & { id: string };
  name: string;
  listId: string | undefined;
}

function boardsWithLists(plan: PlanDocument): FoldedBoard[] {
  const lists = plan.lists;
  const defaults = lists.filter(({ isDefault }) => isDefault);
  const listOfGoal = new Map(defaults.map((list) => [list.goalId, list.id]));
  const listOfProject = new Map(defaults.map((list) => [list.projectId, list.id]));
  return [
    ...lists.map((record) => ({ record, name: record.name, listId: record.id })),
    ...plan.goals.map((record) => ({ record, name: record.title, listId: listOfGoal.get(record.id) })),
    ...plan.projects.map((record) => ({
      record,
      name: record.title,
      listId: listOfProject.get(record.id),
    })),
  ];
}

/**
 * Turns the scheduling preferences of boards, rules and habits into zones, and assigns tasks with such preferences to a
 * zone with the same hours.
 */
function foldPreferences(plan: PlanDocument, zones: TimeBlock[]): void {
  let made = 0;
  const addZone = (
    name: string,
    preference: SchedulingPreference,
    links: Pick<TimeBlock, 'boardIds' | 'pillarIds' | 'habitIds'>,
  ) => {
    const windows = windowsOf(preference.windows, 'f').sort((a, b) => weekOrderKey(a) - weekOrderKey(b));
    let place = zones.length;
    while (recordById(zones, `tb-fold-${place}-${made}`)) place++;
    zones.push({
      id: `tb-fold-${place}-${made}`,
      name,
      hue: foldedHues[made % foldedHues.length] ?? 0,
      date: firstDay,
      start: windows[0]?.start ?? '',
      end: windows[0]?.end ?? '',
      repeat: [],
      windows,
      boardIds: [],
      pillarIds: [],
      habitIds: [],
      ...links,
    });
    made++;
  };

  const boards = boardsWithLists(plan);
  for (const { record, name, listId } of boards) {
    const preference = record.schedPref;
    if (!listId || !isUsablePreference(preference)) continue;
    addZone(name, preference, { boardIds: [listId] });
    if (preference.strict !== false) record.outsideZones = false;
    record.schedPref = null;
  }

  const { schedule } = plan.settings;
  for (const rule of schedule?.rules ?? []) {
    if (!isUsablePreference(rule)) continue;
    const { kind, id } = rule.appliesTo ?? {};
    const board =
      kind === 'board' ? boards.find(({ record, listId }) => listId === id || record.id === id) : undefined;
    addZone(ruleName(plan, rule, board), rule, {
      boardIds: board?.listId ? [board.listId] : [],
      pillarIds: kind === 'pillar' && id ? [id] : [],
    });
    if (board && rule.strict !== false && !isUsablePreference(board.record.schedPref)) {
      board.record.outsideZones = false;
    }
  }
  if (schedule?.rules?.length) schedule.rules = [];

  for (const habit of plan.habits) {
    const preference = habit.schedPref;
    if (!isUsablePreference(preference)) continue;
    addZone(habit.label, preference, { habitIds: [habit.id] });
    if (preference.strict !== false) habit.outsideZones = false;
    habit.schedPref = null;
  }

  holdTasksToZones(plan, zones);
}

function ruleName(plan: PlanDocument, rule: SchedulingRule, board: FoldedBoard | undefined): string {
  const { kind, id } = rule.appliesTo ?? {};
  if (rule.label) return rule.label;
  if (board) return board.name;
  if (kind === 'tag') return `#${id}`;
  return (kind === 'pillar' && recordById(plan.pillars, id)?.name) || 'Rule';
}

function holdTasksToZones(plan: PlanDocument, zones: readonly TimeBlock[]): void {
  const wishful = plan.tasks.filter((task) => !task.zoneId && isUsablePreference(task.schedPref));
  if (!wishful.length) return;
  // The hours as a text, which is the same however they are divided into windows.
  const hoursText = (hours: Pick<ZoneWindow, 'day' | 'start' | 'end'>[]) =>
    [...new Set(hours.map(({ day, start, end }) => `${day} ${start} ${end}`))].sort().join();
  const zoneByHours = new Map<string, string>();
  for (const { id, dns, windows } of zones) {
    // A zone without windows ends some day; a task assigned to it could then never be scheduled.
    if (dns || !windows) continue;
    const hours = hoursText(windows);
    if (!zoneByHours.has(hours)) zoneByHours.set(hours, id);
  }
  for (const task of wishful) {
    const zoneId = zoneByHours.get(hoursText(windowsOf(task.schedPref?.windows ?? [], '')));
    if (!zoneId) continue;
    task.zoneId = zoneId;
    task.schedPref = null;
  }
}
