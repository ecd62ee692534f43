import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockOf, clockText, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type BusyItem, busyItems } from './focus-picks.ts';

const minuteMs = 60_000;
const usualMinutes = 25;
const [shortestEstimate, longestEstimate] = [5, 90];
const shortestMs = 5 * minuteMs;

/** The state of a focus session at a moment. */
export interface FocusClock {
  readonly spentMs: number;
  /** Negative once its time is over. */
  readonly remainingMs: number;
  readonly isOver: boolean;
  /** Its planned length, in minutes. */
  readonly minutes: number;
  /** The minute of the day at which it ends, or at which it ended. */
  readonly endMinute: number;
}

/** The current focus session. It ends with its day, and when its task is no longer open. */
export function focusSession(plan: PlanDocument, today: DayKey = todayKey()): SavedFocusSession | undefined {
  const session = plan.settings.focusSession;
  if (session?.day !== today || focusedTask(plan, session)?.status !== 'open') return undefined;
  return session;
}

/** The task of a focus session. */
export function focusedTask(plan: PlanDocument, session: SavedFocusSession): Task | undefined {
  return recordById(plan.tasks, session.taskId);
}

/** A new session for a task that begins now. It lasts as long as the task is estimated to take, if that is sensible. */
export function newFocusSession(
  { id, estimateMin }: Pick<Task, 'id' | 'estimateMin'>,
  now: number,
  minute: number,
): SavedFocusSession {
  const isSensible = estimateMin >= shortestEstimate && estimateMin <= longestEstimate;
  return {
    taskId: id,
    startMin: minute,
    totalMs: (isSensible ? estimateMin : usualMinutes) * minuteMs,
    elapsedMs: 0,
    resumedAt: now,
    kept: [],
    at: now,
    day: todayKey(),
  };
}

/** The state of a session at a moment; `minute` is that moment as a minute of the day. */
export function focusClock(
  { elapsedMs, resumedAt, totalMs }: SavedFocusSession,
  now: number,
  minute: number,
): FocusClock {
  const spentMs = elapsedMs + (resumedAt === null ? 0 : Math.max(0, now - resumedAt));
  const remainingMs = totalMs - spentMs;
  return {
    spentMs,
    remainingMs,
    isOver: remainingMs <= 0,
    minutes: Math.round(totalMs / minuteMs),
    endMinute: minute + Math.max(0, Math.ceil(remainingMs / minuteMs)),
  };
}

/**
 * The length of a session after the person has asked for another one. Some time is always left, and no session is very
 * short.
 */
export function focusLength({ spentMs }: FocusClock, askedMs: number): number {
  return Math.max(askedMs, spentMs + minuteMs, shortestMs);
}

/** Minutes and seconds, such as 4:05. */
function stopwatchText(ms: number): string {
  const seconds = Math.ceil(Math.abs(ms) / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

/** The time left in a session, or the time by which it is over: 4:05, +0:30. */
export function timerText({ remainingMs, isOver }: FocusClock): string {
  return `${isOver ? '+' : ''}${stopwatchText(remainingMs)}`;
}

/** The state of a session in one line. */
export function focusStatusText(clock: FocusClock): string {
  const left = timerText(clock);
  return clock.isOver ? `${left} over` : `${left} left · ends ${minuteText(clock.endMinute)}`;
}

/** A minute of the day on the person's clock, even if it is past midnight. */
export function minuteText(minute: number): string {
  const time: ClockTime = clockOf(minute % (24 * 60));
  return clockText(time);
}

/** What a session overlaps on its day, from a given minute on. */
export function focusOverlaps(
  plan: PlanDocument,
  session: SavedFocusSession,
  { endMinute }: FocusClock,
  minute: number,
): BusyItem[] {
  const from = Math.min(session.startMin, minute);
  return busyItems(plan, session.day, from, endMinute, session.taskId).filter(({ end }) => end > minute);
}
