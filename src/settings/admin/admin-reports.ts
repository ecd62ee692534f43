import type { AccountSync } from '#cloud/engines.ts';
import { failureMessage } from '#cloud/failure-words.ts';
import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import { onLeavePage } from '#shell/cells.ts';

/** How many there are of something on a day. */
export interface DayCount {
  readonly day: DayKey;
  readonly n: number;
}

/** How many there are under a name. */
export interface NamedCount {
  readonly name: string;
  readonly n: number;
}

/** The numbers of the whole service. */
export interface ServiceNumbers {
  readonly at: IsoTime;
  readonly accounts: Readonly<
    Record<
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
      | 'not_seen_30',
      number
    >
  >;
  readonly usage: Readonly<
    Record<'tasks' | 'open' | 'done' | 'done_7' | 'done_prev_7' | 'added_7' | 'overdue', number>
  >;
  /** What else is in the plans: how many in all, and in how many accounts. */
  readonly parts: Readonly<Record<string, { readonly n: number; readonly accounts: number }>>;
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
  readonly health: { readonly avg_bytes: number | null; readonly max_bytes: number | null };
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
    readonly refs: readonly NamedCount[];
    readonly utm: readonly NamedCount[];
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
  /** There is no account with the address that was asked for. */
  readonly missing?: boolean;
  readonly counts?: readonly (NamedCount & {
    readonly d1: number;
    readonly d7: number;
    readonly d45: number;
  })[];
  readonly rows?: readonly {
    readonly at: IsoTime;
    readonly email: string;
    readonly name: string;
    readonly object_type: string | null;
    readonly object_id: string | null;
    readonly source: string | null;
    readonly device: string | null;
    readonly props: Readonly<Record<string, unknown>> | null;
  }[];
}

const failures = [
  { message: /not an admin|permission/i, text: 'This account is not an admin.' },
  {
    message: /could not find the function public\.admin_announce/i,
    text: 'Announcements are not set up on this project yet (backend/schema/85-announcements.sql).',
  },
  {
    message: /could not find the function/i,
    text: 'The administration is not set up on this project yet (backend/schema/80-administration.sql).',
  },
];

/** Tells in words why the administration did not do what was asked of it. */
export function failureText(failure: unknown, otherwise = 'That could not be loaded.'): string {
  const message = failureMessage(failure);
  return failures.find((each) => each.message.test(message))?.text ?? (message || otherwise);
}

interface Known<Reply> {
  readonly reply?: Reply;
  readonly answeredAt?: Date;
  /** Why there was no answer to the last question. */
  readonly error?: string;
}

/** What an administration procedure answers, for as long as the page is open. */
export class Report<Reply> {
  readonly #procedure: string;
  readonly #changes = new ChangeSignal();
  #known: Known<Reply> = {};
  /** The request whose answer is awaited. */
  #asked: object | undefined;

  constructor(procedure: string) {
    this.#procedure = procedure;
    onLeavePage(() => this.forget());
  }

  get isLoading(): boolean {
    noteRead(this.#changes);
    return this.#asked !== undefined;
  }

  #look(): Known<Reply> {
    noteRead(this.#changes);
    return this.#known;
  }

  get reply(): Reply | undefined {
    return this.#look().reply;
  }

  get answeredAt(): Date | undefined {
    return this.#look().answeredAt;
  }

  get error(): string {
    return this.#look().error ?? '';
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
    void this.#ask(sync, body);
    this.#changes.note();
  }

  async #ask(sync: Pick<AccountSync, 'rest'>, body: object): Promise<void> {
    const asked = {};
    this.#asked = asked;
    let reply: unknown;
    let error = '';
    try {
      reply = await sync.rest('POST', `rpc/${this.#procedure}`, body);
      if (!reply) error = 'Sign in to see this.';
    } catch (failure) {
      error = failureText(failure);
    }
    if (this.#asked !== asked) return;
    this.#asked = undefined;
    this.#known = reply ? { reply: reply as Reply, answeredAt: new Date() } : { ...this.#known, error };
    this.#changes.note();
  }

  /**
   * Asks when nothing was answered yet, not even that it can't be. Whoever draws the answer calls this first: that it is
   * asked for is told to nobody else.
   */
  need(sync: Pick<AccountSync, 'rest'>, body = {}): void {
    if (!this.#asked && !this.reply && !this.error) void this.#ask(sync, body);
  }
}

export const numbersReport = new Report<ServiceNumbers>('admin_metrics');
export const insightsReport = new Report<ServiceInsights>('admin_insights');
export const accountsReport = new Report<readonly AccountNumbers[]>('admin_accounts');
export const eventsReport = new Report<EventReport>('admin_events');
