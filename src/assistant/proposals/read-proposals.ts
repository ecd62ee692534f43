import { minutesNow, padClock } from '#foundation/dates.ts';
import { Reads } from '#foundation/signals.ts';
import { writableCalendarId } from '#plan/assistant/proposal-fields.ts';
import { proposalAllowed } from '#plan/assistant/proposal-permission.ts';
import type { AssistantProposal, RawProposal } from '#plan/assistant/proposals.ts';
import { validateChange } from '#plan/assistant/read-change.ts';
import { type ProposalReading, readProposal } from '#plan/assistant/read-proposal.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { lastCalendarId } from '#tasks/capture/last-calendar.ts';

/**
 * The calendar for an event without one: the calendar that was used last, or otherwise the account's main calendar, or
 * the application's own one.
 */
export function defaultEventCalendar({ data: plan }: PlanStore): string {
  return writableCalendarId(plan, lastCalendarId()) || plan.calendar.connectedAs || localCalendarId;
}

/**
 * The kinds of the proposals to which others can refer, by their reference name. If a name is used twice, the later one
 * counts.
 */
function kindsByName(raw: readonly RawProposal[]): ReadonlyMap<string, string> {
  const names = raw.flatMap(({ ref, type }): [string, string][] =>
    typeof ref === 'string' && typeof type === 'string' ? [[ref, type]] : [],
  );
  return new Map(names);
}

function readAll(store: PlanStore, raw: readonly unknown[]): AssistantProposal[] {
  const proposals = raw.filter(isPlainObject);
  const reading: ProposalReading = {
    plan: store.data,
    kinds: kindsByName(proposals),
    calendarId: defaultEventCalendar(store),
    now: padClock(minutesNow()),
  };
  return proposals
    .filter((proposal) => proposalAllowed(reading.plan, proposal))
    .flatMap(
      (proposal) =>
        (proposal.type === 'change' ? validateChange(store, proposal) : readProposal(proposal, reading)) ??
        [],
    );
}

/** The cached result of reading an answer. */
interface Reading {
  store: PlanStore;
  minute: number;
  calendarId: string | undefined;
  reads: Reads;
  proposals: readonly AssistantProposal[];
}

// Cached, because the whole conversation is redrawn for each part of an answer that arrives.
const readings = new WeakMap<readonly unknown[], Reading>();

/** The proposals of an answer that are valid now, in their order. */
export function readProposals(store: PlanStore, raw: readonly unknown[]): readonly AssistantProposal[] {
  const minute = minutesNow();
  const calendarId = lastCalendarId();
  const last = readings.get(raw);
  const isCurrent = last?.store === store && last.minute === minute && last.calendarId === calendarId;
  if (isCurrent && last.reads.hold) {
    last.reads.noteAll();
    return last.proposals;
  }
  const { result: proposals, reads } = Reads.of(() => readAll(store, raw));
  reads.noteAll();
  readings.set(raw, { store, minute, calendarId, reads, proposals });
  return proposals;
}
