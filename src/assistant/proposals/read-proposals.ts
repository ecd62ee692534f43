import { minutesNow, padClock } from '#foundation/dates.ts';
import { Reads } from '#foundation/reads.ts';
import { isPrivateItem } from '#plan/assistant/assistant-access.ts';
import { writableCalendarId } from '#plan/assistant/proposal-fields.ts';
import { proposalAllowed, touchesPrivate } from '#plan/assistant/proposal-permission.ts';
import type { AssistantProposal, RawProposal } from '#plan/assistant/proposals.ts';
import { validateChange } from '#plan/assistant/read-change.ts';
import { type ProposalReading, readProposal } from '#plan/assistant/read-proposal.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { lastCalendarId } from '#tasks/capture/last-calendar.ts';

/**
 * The calendar of an event for which the Assistant names none: the one last used, else the main one of the account, unless
 * it is to keep out of them.
 */
export function defaultEventCalendar({ data: plan }: PlanStore): string {
  const usual = [writableCalendarId(plan, lastCalendarId()), plan.calendar.connectedAs];
  return usual.find((id) => id && !isPrivateItem(plan.settings.coach, 'calendar', id)) || localCalendarId;
}

const isRecord = (value: unknown): value is RawProposal =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** What the proposals of an answer make, by the names that they have there; of two with one name, the later counts. */
function kindsByName(raw: readonly RawProposal[]): ReadonlyMap<string, string> {
  const names = raw.flatMap(({ ref, type }): [string, string][] =>
    typeof ref === 'string' && typeof type === 'string' ? [[ref, type]] : [],
  );
  return new Map(names);
}

function readAll(store: PlanStore, raw: readonly unknown[]): AssistantProposal[] {
  const proposals = raw.filter(isRecord);
  const reading: ProposalReading = {
    plan: store.data,
    kinds: kindsByName(proposals),
    calendarId: defaultEventCalendar(store),
    now: padClock(minutesNow()),
  };
  return proposals
    .filter((proposal) => proposalAllowed(reading.plan, proposal))
    .flatMap((proposal) => {
      const read =
        proposal.type === 'change' ? validateChange(store, proposal) : readProposal(proposal, reading);
      // What it belongs to may come with something else, as the pillar does with a goal.
      return read && !touchesPrivate(reading.plan, { ...read }) ? read : [];
    });
}

/** What was read of an answer's proposals. */
interface Reading {
  store: PlanStore;
  minute: number;
  calendarId: string | undefined;
  reads: Reads;
  proposals: readonly AssistantProposal[];
}

// The conversation is drawn with every piece of an answer that comes in, and its older answers with it.
const readings = new WeakMap<readonly unknown[], Reading>();

/** What of an answer's proposals can be offered now, in their order. */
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
