import type { AccountSync } from '#cloud/engines.ts';
import { failureMessage } from '#cloud/failure-words.ts';
import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { onLeavePage } from '#shell/shell-state.ts';

/** How many there are of something on a day. */
export interface DayCount {
  readonly day: DayKey;
  readonly n: number;
}

type Counts<Name extends string> = Readonly<Record<Name, number>>;

/** How many accounts use each feature. */
export type FeatureCounts = Counts<
  | 'lists'
  | 'notes'
  | 'pin'
  | 'habits'
  | 'gcal'
  | 'pillars'
  | 'repeating'
  | 'planner'
  | 'goals'
  | 'views'
  | 'gtasks'
  | 'vision'
  | 'phone'
  | 'sharing'
  | 'widgets'
>;

/** The numbers of the whole service. */
export interface ServiceNumbers {
  readonly at: IsoTime;
  readonly accounts: Counts<
    // Whoever asked for a code, and perhaps never typed it.
    | 'begun'
    | 'total'
    | 'new_today'
    | 'new_7'
    | 'new_30'
    | 'signed_in_today'
    | 'google'
    | 'email'
    | 'terms'
    | 'active_today'
    | 'active_7'
    | 'active_prev_7'
    | 'active_30'
    | 'not_seen_30'
  >;
  readonly usage: Counts<
    | 'tasks'
    | 'open'
    | 'done'
    | 'done_7'
    | 'done_prev_7'
    | 'added_7'
    | 'overdue'
    | 'repeating'
    | 'lists'
    | 'views'
    | 'notes'
    | 'notebooks'
    | 'habits'
    | 'checkins_7'
    | 'events'
    | 'reminders'
  > & { readonly avg_lists: number | null };
  readonly features: FeatureCounts;
  readonly design: Counts<
    | 'pillars'
    | 'goals'
    | 'goals_active'
    | 'goals_someday'
    | 'goals_achieved'
    | 'vision_items'
    | 'milestones'
    | 'milestones_done'
  >;
  readonly google: Counts<'connected' | 'calendars' | 'task_lists' | 'errors'>;
  readonly phone: Counts<'devices' | 'device_accounts' | 'devices_7' | 'presses_7' | 'note_edits_7' | 'push'>;
  readonly sharing: {
    /** By what is shared: how many there are, with how many people in them, and how many who have yet to answer. */
    readonly by_kind: readonly {
      readonly kind: string;
      readonly shared: number;
      readonly members: number;
      readonly waiting: number;
    }[];
    readonly invites_30: number;
    readonly accepted_30: number;
  };
  readonly health: Counts<'presses_waiting' | 'calendar_errors'> & {
    readonly avg_bytes: number | null;
    readonly max_bytes: number | null;
  };
  readonly series: {
    readonly signups: readonly DayCount[];
    readonly active: readonly DayCount[];
    readonly active_since: DayKey | null;
  };
}

/** Where people come from, and whether they stay. */
export interface ServiceInsights {
  readonly sources: {
    readonly answers: readonly { readonly source: string; readonly n: number }[];
    /** Answers in people's own words. */
    readonly other: readonly string[];
    /** How many accounts were asked to join a share before they were made. */
    readonly invited: number;
    /** Of how many accounts the first visit is known. */
    readonly noted: number;
    /** How many of them no other site has sent. */
    readonly direct: number;
    readonly refs: readonly { readonly ref: string; readonly n: number }[];
    readonly utm: readonly { readonly utm: string; readonly n: number }[];
  };
  /** The accounts by the week in which they began, with how many came back in their first, second and fourth. */
  readonly cohorts: readonly {
    readonly week: DayKey;
    readonly n: number;
    readonly w1: number | null;
    readonly w2: number | null;
    readonly w4: number | null;
  }[];
  readonly tracked_since: DayKey | null;
  readonly activation: { readonly eligible: number; readonly activated: number; readonly rule: string };
}

/** An account as the table of power users shows it. */
export interface AccountNumbers {
  readonly email: string;
  readonly joined: DayKey;
  readonly last_active: DayKey | null;
  readonly days_30: number;
  readonly days_7: number;
  readonly tasks: number;
  readonly done_30: number;
  readonly lists: number;
  readonly habits: number;
  readonly notes: number;
  readonly pillars: number;
  readonly google: boolean;
  /** Whether they have the phone app. */
  readonly phone: boolean;
  readonly bytes: number | null;
}

/** What has happened in the application. */
export interface EventReport {
  readonly at: IsoTime;
  /** The account that was asked for; empty for all. */
  readonly email: string;
  /** There is no account with that address. */
  readonly missing?: boolean;
  /** How many there were of each name in the last day, 7 days and 45 days. The last is for a single account. */
  readonly counts?: readonly {
    readonly name: string;
    readonly d1?: number | null;
    readonly d7: number;
    readonly d45?: number | null;
  }[];
  /** How many one account had before. */
  readonly older?: readonly { readonly name: string; readonly n: number }[];
  readonly rows?: readonly {
    readonly at: IsoTime;
    readonly email: string | null;
    readonly name: string;
    readonly object_type: string | null;
    readonly object_id: string | null;
    readonly source: string | null;
    readonly device: string | null;
    readonly props: Readonly<Record<string, unknown>> | null;
  }[];
}

const administration = 'on this project yet (backend/schema/80-administration.sql).';

/** What is said when something of the administration fails. */
export interface AdminFailureWords {
  /** The backend knows no such procedure. */
  readonly notSetUp: string;
  /** The failure says nothing itself. */
  readonly otherwise: string;
}

export const announcementsNotSetUp =
  'Announcements are not set up on this project yet (backend/schema/85-announcements.sql).';

/** Tells in words why the administration did not do what was asked of it. */
export function failureText(failure: unknown, { notSetUp, otherwise }: AdminFailureWords): string {
  const message = failureMessage(failure);
  if (/not an admin|42501|permission/i.test(message)) return 'This account is not an admin.';
  return /could not find the function|PGRST202/i.test(message) ? notSetUp : message || otherwise;
}

interface ReportWords extends AdminFailureWords {
  readonly signedOut: string;
}

interface Known<Reply> {
  readonly reply?: Reply;
  /** Why there was no answer to the last question. */
  readonly error?: string;
}

/** What an administration procedure answers, for as long as the page is open. */
export class Report<Reply> {
  readonly #procedure: string;
  readonly #words: ReportWords;
  readonly #changes = new Trigger();
  #known: Known<Reply> = {};
  /** The request whose answer is awaited. */
  #asked: object | undefined;
  #answered = Promise.resolve();

  constructor(procedure: string, words: ReportWords) {
    this.#procedure = procedure;
    this.#words = words;
    onLeavePage(() => this.forget());
  }

  get isLoading(): boolean {
    track(this.#changes);
    return this.#asked !== undefined;
  }

  #look(): Known<Reply> {
    track(this.#changes);
    return this.#known;
  }

  get reply(): Reply | undefined {
    return this.#look().reply;
  }

  get error(): string {
    return this.#look().error ?? '';
  }

  /** Waits for the answer that is on its way, if one is. */
  get answered(): Promise<void> {
    return this.#answered;
  }

  /** Drops what was answered, and what may still be. */
  forget(): void {
    this.#known = {};
    this.#asked = undefined;
    this.#changes.note();
  }

  /** Asks anew, unless an answer is on its way. */
  load(sync: Pick<AccountSync, 'rest'>, body = {}): void {
    if (this.#asked) return;
    this.#known = { ...this.#known, error: '' };
    this.#answered = this.#ask(sync, body);
    this.#changes.note();
  }

  async #ask(sync: Pick<AccountSync, 'rest'>, body: object): Promise<void> {
    const asked = {};
    this.#asked = asked;
    let reply: unknown;
    let error = '';
    try {
      reply = await sync.rest('POST', `rpc/${this.#procedure}`, body);
      if (!reply) error = this.#words.signedOut;
    } catch (failure) {
      error = failureText(failure, this.#words);
    }
    if (this.#asked !== asked) return;
    this.#asked = undefined;
    this.#known = reply ? { reply: reply as Reply } : { ...this.#known, error };
    this.#changes.note();
  }

  /**
   * Asks when nothing was answered yet, not even that it can't be. Whoever draws the answer calls this first: that it
   * is asked for is told to nobody else.
   */
  need(sync: Pick<AccountSync, 'rest'>, body = {}): void {
    if (!this.#asked && !this.reply && !this.error) this.#answered = this.#ask(sync, body);
  }
}

export const numbersReport = new Report<ServiceNumbers>('admin_metrics', {
  signedOut: 'Sign in to see the numbers.',
  notSetUp: `The admin numbers are not set up ${administration}`,
  otherwise: 'The numbers could not be loaded.',
});
export const insightsReport = new Report<ServiceInsights>('admin_insights', {
  signedOut: 'Sign in to see the numbers.',
  notSetUp: `Not set up ${administration}`,
  otherwise: 'Could not be loaded.',
});
export const accountsReport = new Report<readonly AccountNumbers[]>('admin_accounts', {
  signedOut: 'Sign in to see the accounts.',
  notSetUp: `Power users are not set up ${administration}`,
  otherwise: 'The accounts could not be loaded.',
});
export const eventsReport = new Report<EventReport>('admin_events', {
  signedOut: 'Sign in to see the events.',
  notSetUp: `Events are not set up ${administration}`,
  otherwise: 'The events could not be loaded.',
});
