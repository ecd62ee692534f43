/*
 * Turns the figures of the whole service into a page of titled sections made of cards, tables and
 * bars. renderNumbers goes through numbersSections in order and hands both the numbers and the
 * insights report to the draw function of each. Sections built on insights are wrapped in
 * fromInsights, which shows a waiting or error line until there is a reply, so the others can be
 * drawn without it. Nothing is fetched or kept here. The shares of a whole are whole percents from
 * percentOf, which gives 0 where the whole is 0.
 */
import { shortDateLabel } from '#foundation/dates.ts';
import { withCapital } from '#foundation/text.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { heardFrom } from '#shell/gates/terms-card.ts';
import type { FeatureCounts, Report, ServiceInsights, ServiceNumbers } from './admin-reports.ts';
import {
  adminBytes,
  dailyBars,
  factRow,
  figureTable,
  formatCount,
  funnelStep,
  meterRow,
  percentOf,
  smallLine,
  statCard,
  titledCard,
  trendText,
} from './figures.ts';

/** A part of the numbers, to which the side of the page leads. */
interface NumbersSection {
  /**
   * Becomes the id of the section element, so it has to be unique on the page, and links to the
   * section break if it changes.
   */
  readonly id: string;
  readonly title: string;
  draw(numbers: ServiceNumbers, insights: Report<ServiceInsights>): Child;
}

const cards = (...content: Child[]) => makeDiv('adm-cards', content);
const pair = (...content: Child[]) => makeDiv('adm-cards is-pair', content);
const inAccounts = (count: number) => `in ${formatCount(count)} accounts`;

/** What is drawn from the insights, which the numbers don't wait for. */
function fromInsights(
  draw: (insights: ServiceInsights, numbers: ServiceNumbers) => Child,
): NumbersSection['draw'] {
  // The arguments change places: the wrapped function gets the insights first, then the numbers. A
  // reply wins over an error, so figures already there stay on view when an error comes with them.
  return (numbers, { reply, error }) => (reply ? draw(reply, numbers) : smallLine(error || 'Loading…'));
}

function overview({ accounts, usage, series }: ServiceNumbers): Child {
  const ofAll = (count: number) => `${percentOf(count, accounts.total)}% of accounts`;
  // Undefined when the week before had none, since a change from 0 has no percentage; the card
  // then has no line below its number. 60 after 50 gives "+20%".
  const weekTrend = trendText(usage.done_7, usage.done_prev_7, 'percent');
  // The note on the chart appears only if counting began after the first day drawn, where empty
  // bars would otherwise look like a lack of use. With no days at all, `first` is undefined and
  // there is no note.
  const since = series.active_since;
  const [first] = series.active;
  // Measured against 0, the trend of new accounts is simply their number with a plus: 12 gives
  // "+12 this week". The one for active accounts is a real difference: 80 after 95 gives "−15".
  return [
    cards(
      statCard('Accounts', formatCount(accounts.total), [trendText(accounts.new_7, 0), ' this week']),
      statCard('Active today', formatCount(accounts.active_today), ofAll(accounts.active_today)),
      statCard('Active, 7 days', formatCount(accounts.active_7), [
        trendText(accounts.active_7, accounts.active_prev_7),
        ' vs the week before',
      ]),
      statCard('Active, 30 days', formatCount(accounts.active_30), ofAll(accounts.active_30)),
      statCard(
        'Tasks completed, 7 days',
        formatCount(usage.done_7),
        weekTrend && [weekTrend, ' vs the week before'],
      ),
    ),
    pair(
      dailyBars('New accounts per day', series.signups),
      dailyBars(
        'Active accounts per day',
        series.active,
        since && first && since > first.day && `Counted from ${shortDateLabel(since)}`,
      ),
    ),
  ];
}

/**
 * `as const` keeps the keys as literals, so `accounts[key]` in growth() is checked against the
 * fields that exist.
 */
const accountFacts = [
  ['new_today', 'New today'],
  ['new_7', 'New, 7 days'],
  ['new_30', 'New, 30 days'],
  ['signed_in_today', 'Signed in today'],
  ['google', 'Sign in with Google'],
  ['email', 'Email and password'],
  ['terms', 'Accepted the Terms'],
  ['not_seen_30', 'Not seen in 30 days'],
] as const;

function growth({ accounts }: ServiceNumbers): Child {
  const { begun, total, active_7: active } = accounts;
  // Each step is measured against those who began, not against the step before: with 200 begun,
  // 150 accounts and 50 active the shares are 100, 75 and 25 percent. funnelStep draws at least 4
  // percent, so a step with nobody still shows a bar.
  return pair(
    titledCard(
      'From signing up to staying',
      funnelStep('Began to sign up', begun, begun),
      funnelStep('Made an account', total, begun),
      funnelStep('Active, 7 days', active, begun),
    ),
    titledCard(
      'Accounts',
      accountFacts.map(([key, label]) => factRow(label, formatCount(accounts[key]))),
    ),
  );
}

function sources({ sources: known }: ServiceInsights, { accounts }: ServiceNumbers): Child {
  const { answers, other, noted, invited, direct, refs, utm } = known;
  // The meters share out the answers, not the accounts: 30 and 10 answers give 75% and 25%,
  // however many accounts said nothing.
  const answered = answers.reduce((sum, { n }) => sum + n, 0);
  // A source that heardFrom doesn't know is shown by its raw name. Without referring sites a line
  // says so, while an empty list of utm sources adds nothing.
  return pair(
    titledCard(
      'Where did you hear about Orvane?',
      smallLine(`${formatCount(answered)} of ${formatCount(accounts.total)} accounts answered`),
      answers.map(({ source, n }) => meterRow(heardFrom.get(source) ?? source, n, answered)),
      other.map((text) => buildElement('blockquote', { class: 'adm-quote' }, text)),
    ),
    titledCard(
      'First visit',
      smallLine(`Noted for ${formatCount(noted)} accounts`),
      factRow('Came from a share invite', formatCount(invited)),
      factRow('Typed it in or no referrer', formatCount(direct)),
      refs.length > 0
        ? refs.map(({ ref, n }) => factRow(ref, formatCount(n)))
        : smallLine('No referring sites yet'),
      utm.map((source) => factRow(`utm_source: ${source.utm}`, formatCount(source.n))),
    ),
  );
}

function retention({ cohorts, tracked_since: since, activation }: ServiceInsights): Child {
  const { eligible, activated, rule } = activation;
  // Null and 0 are told apart: null gives a dash, 0 gives "0%". With 40 new accounts, 10 that came
  // back give "25%".
  const share = (count: number | null, n: number) => (count === null ? '—' : `${percentOf(count, n)}%`);
  return pair(
    titledCard(
      'Still using it',
      smallLine('Share of each week’s new accounts that came back in their first, second and fourth week'),
      figureTable(
        'Still using it',
        [
          { head: 'Signed up, week of' },
          ...['Accounts', 'Week 1', 'Week 2', 'Week 4'].map((head) => ({ head, isNumber: true })),
        ],
        cohorts.map(({ week, n, w1, w2, w4 }) => [
          shortDateLabel(week),
          formatCount(n),
          ...[w1, w2, w4].map((count) => share(count, n)),
        ]),
      ),
      since && smallLine(`Days used are counted from ${shortDateLabel(since)}`),
    ),
    statCard(
      'Activated',
      eligible ? `${percentOf(activated, eligible)}%` : '—',
      `${formatCount(activated)} of ${formatCount(eligible)} · ${rule}`,
    ),
  );
}

function usageCards({ usage, features }: ServiceNumbers): Child {
  // The big numbers count things, while the inAccounts lines take the number of accounts from
  // `features`. Overdue tasks are set against open ones, not all: 5 of 50 open gives "10% of open
  // tasks".
  return cards(
    statCard(
      'Tasks',
      formatCount(usage.tasks),
      `${formatCount(usage.open)} open · ${formatCount(usage.done)} completed`,
    ),
    statCard('Tasks added, 7 days', formatCount(usage.added_7)),
    statCard(
      'Overdue tasks',
      formatCount(usage.overdue),
      `${percentOf(usage.overdue, usage.open)}% of open tasks`,
    ),
    statCard('Repeating tasks', formatCount(usage.repeating), inAccounts(features.repeating)),
    statCard('Lists', formatCount(usage.lists), `${usage.avg_lists ?? '—'} per account`),
    statCard('Custom views', formatCount(usage.views), inAccounts(features.views)),
    statCard('Notes', formatCount(usage.notes), `in ${formatCount(usage.notebooks)} notebooks`),
    statCard('Habits', formatCount(usage.habits), `${formatCount(usage.checkins_7)} check-ins, 7 days`),
    statCard('Events in Orvane', formatCount(usage.events), 'Orvane-only calendar'),
    statCard('Reminders set', formatCount(usage.reminders), 'on open tasks and habits'),
  );
}

/**
 * The type rejects a key that FeatureCounts lacks, but not a missing one: a new feature has no
 * meter until it is listed here. Meters keep this order, whatever the figures.
 */
const featureNames: readonly (readonly [id: keyof FeatureCounts, name: string])[] = [
  ['lists', 'Lists'],
  ['notes', 'Notes'],
  ['pin', 'Priority Pin'],
  ['habits', 'Habits'],
  ['gcal', 'Google Calendar'],
  ['pillars', 'Pillars'],
  ['repeating', 'Repeating tasks'],
  ['planner', 'Planned a week'],
  ['goals', 'Goals'],
  ['views', 'Custom views'],
  ['gtasks', 'Google Tasks'],
  ['vision', 'Vision board'],
  ['phone', 'Phone app'],
  ['sharing', 'Sharing'],
  ['widgets', 'Home-screen widgets'],
];

function featureCards({ accounts, features, design }: ServiceNumbers): Child {
  const goals = [
    `${formatCount(design.goals_active)} active`,
    `${formatCount(design.goals_someday)} someday`,
    `${formatCount(design.goals_achieved)} achieved`,
  ];
  // Each meter has all accounts as its whole, so the shares needn't add up to 100: 30 of 120 gives
  // "30 · 25%".
  return [
    makeDiv(
      'adm-card',
      smallLine(`Accounts using each, of ${formatCount(accounts.total)}`),
      featureNames.map(([id, name]) => meterRow(name, features[id], accounts.total)),
    ),
    cards(
      statCard('Pillars', formatCount(design.pillars), inAccounts(features.pillars)),
      statCard('Goals', formatCount(design.goals), goals.join(' · ')),
      statCard('On the Vision board', formatCount(design.vision_items), inAccounts(features.vision)),
      statCard(
        'Milestones',
        formatCount(design.milestones),
        `${formatCount(design.milestones_done)} reached`,
      ),
    ),
  ];
}

function googleCards({ google, features }: ServiceNumbers): Child {
  return cards(
    statCard('Calendar connected', formatCount(google.connected), 'accounts'),
    statCard('Calendars syncing', formatCount(google.calendars)),
    statCard('Google Tasks lists in sync', formatCount(google.task_lists), inAccounts(features.gtasks)),
    statCard('Calendar sync failing', formatCount(google.errors), 'last sync had an error'),
  );
}

function sharing({
  sharing: { by_kind: kinds, invites_30: sent, ...rest },
  features,
}: ServiceNumbers): Child {
  const rows = kinds.map(({ kind, shared, members, waiting }) => [
    withCapital(kind),
    ...[shared, members, waiting].map(formatCount),
  ]);
  // With no kinds the table gets one row with a single cell under Kind. Acceptance is set against
  // the invites sent: 8 of 20 gives "8 · 40%", and with none sent the share is 0%.
  return pair(
    titledCard(
      'What is shared',
      figureTable(
        'What is shared',
        [
          { head: 'Kind' },
          ...['Shared', 'People in', 'Invites waiting'].map((head) => ({ head, isNumber: true })),
        ],
        rows.length > 0 ? rows : [['Nothing shared yet']],
      ),
    ),
    titledCard(
      'Invites',
      factRow('Sent, 30 days', formatCount(sent)),
      factRow('Accepted', `${formatCount(rest.accepted_30)} · ${percentOf(rest.accepted_30, sent)}%`),
      factRow('Accounts sharing', formatCount(features.sharing)),
    ),
  );
}

function phoneCards({ phone }: ServiceNumbers): Child {
  return cards(
    statCard('Phones with the app', formatCount(phone.devices), inAccounts(phone.device_accounts)),
    statCard('Phones used, 7 days', formatCount(phone.devices_7)),
    statCard('Widget presses, 7 days', formatCount(phone.presses_7), 'ticks, unticks, Tomorrow'),
    statCard('Note widget edits, 7 days', formatCount(phone.note_edits_7)),
    statCard('Browser notifications', formatCount(phone.push), 'subscriptions'),
  );
}

function health({
  health: { avg_bytes, max_bytes, presses_waiting, calendar_errors },
}: ServiceNumbers): Child {
  // adminBytes changes units at 1024 and 1024²: 1536 bytes are shown as "2 KB", 3,145,728 as "3.0
  // MB".
  return cards(
    statCard('Average data per account', adminBytes(avg_bytes), `largest ${adminBytes(max_bytes)}`),
    statCard('Widget presses waiting', formatCount(presses_waiting), 'not applied after 1 hour'),
    statCard('Calendar sync failing', formatCount(calendar_errors)),
  );
}

/** What there is to know of the whole service, from top to bottom. */
export const numbersSections: readonly NumbersSection[] = [
  { id: 'adm-overview', title: 'Overview', draw: overview },
  { id: 'adm-growth', title: 'Accounts and growth', draw: growth },
  { id: 'adm-sources', title: 'Where they come from', draw: fromInsights(sources) },
  { id: 'adm-retention', title: 'Retention', draw: fromInsights(retention) },
  { id: 'adm-usage', title: 'Usage', draw: usageCards },
  { id: 'adm-features', title: 'Features', draw: featureCards },
  { id: 'adm-google', title: 'Google', draw: googleCards },
  { id: 'adm-sharing', title: 'Sharing', draw: sharing },
  { id: 'adm-phone', title: 'Phone app', draw: phoneCards },
  { id: 'adm-health', title: 'Health', draw: health },
];

/** How the whole service does, section by section. */
export function renderNumbers(numbers: ServiceNumbers, insights: Report<ServiceInsights>): HTMLElement {
  // `draw` is taken out of its section and called alone, so a draw function must not use `this`.
  return makeDiv(
    '',
    numbersSections.map(({ id, title, draw }) =>
      buildElement(
        'section',
        { id, class: 'adm-section' },
        buildElement('h2', null, title),
        draw(numbers, insights),
      ),
    ),
  );
}
