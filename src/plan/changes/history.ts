import type { IsoTime } from '#foundation/basic-types.ts';
import { shortDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { withCapital } from '#foundation/text.ts';
import type { ActorRef, HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { sameJson } from './change-lists.ts';

/** Kinds of item that have a history and comments. Those of an event are kept in a separate thread. */
export type HistoryKind = 'task' | 'note' | 'goal' | 'habit' | 'event';

type Fields = Readonly<Record<string, unknown>>;

/** Writes a value in words; the text is empty when there is no value. */
type Formatter = (value: unknown, plan: PlanDocument) => string;

/** What happened to one field. */
export type HistoryChange = Omit<HistoryEntry, 'id' | 'at' | 'by'>;

/** The most entries that a history holds. */
export const historyLimit = 60;
const foldingMs = 10 * 60_000;

const isBlank = (value: unknown) => value === undefined || value === null || value === '';

const text = (value: unknown) => (isBlank(value) ? '' : String(value));
const onOff = (value: unknown) => (value ? 'On' : 'Off');
const minutes = (value: unknown) => (value ? `${value} min` : '');

const capitalised = (value: unknown) => withCapital(text(value));

function day(value: unknown): string {
  const words = text(value);
  return /^\d{4}-\d\d-\d\d/.test(words) ? shortDayOrYear(words.slice(0, 10)) : words;
}

// Always in the 12-hour form, because a history is also read by people who use other clocks.
function time(value: unknown): string {
  const words = text(value);
  const [, hours, minute] = /^(\d\d?):(\d\d)/.exec(words) ?? [];
  if (!hours) return words;
  const hour = Number(hours);
  return `${hour % 12 || 12}${minute === '00' ? '' : `:${minute}`} ${hour < 12 ? 'AM' : 'PM'}`;
}

function stamp(value: unknown): string {
  const words = text(value);
  return words.length > 10 ? `${day(words)}, ${time(words.slice(11, 16))}` : day(words);
}

function repeat(value: unknown): string {
  if (isBlank(value)) return '';
  const { every } = value as Fields;
  return every === undefined ? 'Repeats' : `Every ${every}`;
}

/** Writes the name of the record that an id stands for, or a general word if the record is not known. */
function named(
  recordsOf: (plan: PlanDocument) => readonly { id: string; name: string }[] | undefined,
  unknown: string,
): Formatter {
  return (value, plan) => {
    const id = text(value);
    return id && (recordById(recordsOf(plan), id)?.name ?? unknown);
  };
}

const list = named((plan) => plan.lists, 'another list');
const column = named((plan) => plan.lists.flatMap(({ lanes = [] }) => lanes), 'another column');
const pillar = named((plan) => plan.pillars, 'a pillar');
const notebook = named((plan) => plan.notepads, 'a notebook');
const customAssignee = named((plan) => plan.settings.assignees, 'a custom assignee');

let personName: (id: string) => string | undefined = () => undefined;

/** Sets the function that names the people of a share. */
export function setPersonNameResolver(resolve: (id: string) => string | undefined): void {
  personName = resolve;
}

const assignee: Formatter = (value, plan) => {
  const id = text(value);
  if (id.startsWith('ca:')) return customAssignee(id.slice(3), plan);
  return id && (personName(id) || 'someone');
};

/**
 * The fields whose changes are recorded, with their names. Without a formatter, the history only says that the field
 * was edited.
 */
const historyFields: Readonly<
  Record<HistoryKind, readonly (readonly [field: string, label: string, format?: Formatter])[]>
> = {
  task: [
    ['title', 'Name', text],
    ['scheduledFor', 'Day', day],
    ['scheduledStart', 'Time', time],
    ['deadline', 'Deadline', day],
    ['impact', 'Impact', capitalised],
    ['listId', 'List', list],
    ['laneId', 'Column', column],
    ['note', 'Description'],
    ['starred', 'Priority Pin', onOff],
    ['assignee', 'Assigned to', assignee],
    ['repeat', 'Repeat', repeat],
    ['remindAt', 'Reminder', stamp],
    ['estimateMin', 'Length', minutes],
    ['steps', 'Steps'],
    ['attachments', 'Attachments'],
    ['pillarId', 'Pillar', pillar],
    ['goalId', 'Goal'],
    ['links', 'Linked to'],
  ],
  note: [
    ['title', 'Name', text],
    ['body', 'Text'],
    ['notebookId', 'Notebook', notebook],
    ['starred', 'Priority Pin', onOff],
    ['pinned', 'Pinned', onOff],
    ['pillarId', 'Pillar', pillar],
    ['links', 'Linked to'],
    ['attachments', 'Attachments'],
    ['sketches', 'Sketches'],
  ],
  goal: [
    ['title', 'Name', text],
    ['status', 'Stage', capitalised],
    ['targetDate', 'Target date', day],
    ['why', 'Why'],
    ['outcome', 'Finish line'],
    ['impact', 'Impact', capitalised],
    ['pillarId', 'Pillar', pillar],
    ['measure', 'Measure'],
    ['milestones', 'Milestones'],
    ['plan', 'Plan'],
  ],
  habit: [
    ['label', 'Name', text],
    ['description', 'Description'],
    ['timesPerWeek', 'Times a week', text],
    ['status', 'Status', capitalised],
    ['recurrence', 'Repeat'],
    ['planDays', 'Days'],
    ['at', 'Time', time],
    ['remind', 'Reminder', onOff],
    ['pillarId', 'Pillar', pillar],
    ['impact', 'Impact', capitalised],
  ],
  event: [
    ['title', 'Name', text],
    ['date', 'Day', day],
    ['start', 'Start', time],
    ['end', 'End', time],
    ['description', 'Description'],
    ['location', 'Location', text],
    ['reminders', 'Notifications'],
  ],
};

/** The names of all fields whose changes a history tells. */
export const toldFields: ReadonlySet<string> = new Set([
  'status',
  ...Object.values(historyFields).flatMap((fields) => fields.map(([field]) => field)),
]);

/** What a history says about the changes from one version of a record to the next. */
export function fieldChanges(
  kind: HistoryKind,
  before: object,
  after: object,
  plan: PlanDocument,
): HistoryChange[] {
  const old = before as Fields;
  const now = after as Fields;
  const changes: HistoryChange[] = [];
  if (kind === 'task' && old.status !== now.status && (old.status === 'done' || now.status === 'done')) {
    changes.push({
      field: 'status',
      what: 'Status',
      how: now.status === 'done' ? 'Marked done' : 'Marked not done',
    });
  }
  for (const [field, what, format] of historyFields[kind]) {
    if (sameJson(old[field] ?? null, now[field] ?? null)) continue;
    if (!format) {
      changes.push({ field, what, how: 'edited' });
      continue;
    }
    const from = format(old[field], plan);
    const to = format(now[field], plan);
    if (from === to) continue;
    const how = isEmpty(old[field]) ? 'set' : isEmpty(now[field]) ? 'cleared' : 'changed';
    changes.push({ field, what, how, ...(from && { from }), ...(to && { to }) });
  }
  return changes;
}

const isEmpty = (value: unknown) => isBlank(value) || (Array.isArray(value) && value.length === 0);

const isDoneMark = ({ how }: HistoryChange) => how === 'Marked done' || how === 'Marked not done';

/**
 * A history with changes added. Quick changes of the same field by the same person become one entry.
 *
 * Several devices can each write what somebody has changed on a share. Entries are named for their change, so that it
 * is there once when the plans of these devices are merged.
 */
export function addHistoryEntries(
  history: readonly HistoryEntry[] | undefined,
  changes: readonly HistoryChange[],
  actor: ActorRef,
  at: IsoTime,
): HistoryEntry[] {
  const entries = [...(history ?? [])];
  for (const change of changes) {
    const position = change.field ? entries.findLastIndex((entry) => entry.field === change.field) : -1;
    const last = entries[position];
    const folds =
      last &&
      !isDoneMark(change) &&
      samePerson(last.by, actor) &&
      Date.parse(at) - Date.parse(last.at) < foldingMs;
    if (folds) entries.splice(position, 1, ...folded(last, change, at));
    else
      entries.push({
        id: `ch-${Date.parse(at).toString(36)}-${change.field ?? change.how}`,
        at,
        by: actor,
        ...change,
      });
  }
  return entries.slice(-historyLimit);
}

/** An entry combined with a later change, or nothing when the two cancel each other out. */
function folded({ to: _, ...last }: HistoryEntry, { to }: HistoryChange, at: IsoTime): HistoryEntry[] {
  const entry: HistoryEntry = { ...last, at, ...(to && { to }) };
  if (last.how === 'edited') return [entry];
  if (last.from === to) return [];
  const how = !to ? 'cleared' : last.from ? 'changed' : 'set';
  return [{ ...entry, how }];
}

/** Whether two references mean the same person, or the same AI app acting for them. */
export function samePerson(one: ActorRef | undefined, other: ActorRef | undefined): boolean {
  if (!one || !other || (one.ai ?? '') !== (other.ai ?? '')) return false;
  if (one.uid && other.uid) return one.uid === other.uid;
  if (one.email && other.email) return one.email.toLowerCase() === other.email.toLowerCase();
  return one.name === other.name;
}

/** The name to show for somebody. */
export function actorName(actor: ActorRef | undefined): string {
  return actor?.name || actor?.email?.split('@')[0] || 'Someone';
}

/** What an entry says after the name of the person who did it. */
export function historySentence({ field, what, how, from, to }: HistoryEntry): string {
  const was = from ? ` (was ${from})` : '';
  const change = `${from ?? '—'} → ${to ?? '—'}`;
  if (how === 'created') return to ? `created this in ${to}` : 'created this';
  if (how === 'Marked done' || how === 'Marked not done') return how.toLowerCase();
  if (field === 'assignee') {
    if (how === 'cleared') return `unassigned this${was}`;
    return how === 'set' ? `assigned this to ${to ?? 'someone'}` : `reassigned this: ${change}`;
  }
  if (how === 'edited') {
    const isText = what === 'Description' || what === 'Text';
    return `edited ${isText ? `the ${what.toLowerCase()}` : what}`;
  }
  if (how === 'set') return `set ${what} to ${to ?? ''}`.trim();
  if (how === 'cleared') return `cleared ${what}${was}`;
  return from || to ? `changed ${what}: ${change}` : `changed ${what}`;
}
