import { shortDateLabel } from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { heardFrom } from '#shell/gates/terms-card.ts';
import type { Report, ServiceInsights, ServiceNumbers } from './admin-reports.ts';
import {
  dayChart,
  factRow,
  figureTable,
  formatCount,
  formatData,
  meterRow,
  percentOf,
  statCard,
  titledCard,
  trend,
} from './figures.ts';

function section(title: string, ...content: Child[]): HTMLElement {
  return buildElement('section', { class: 'adm-section' }, buildElement('h2', null, title), content);
}

const cards = (...content: Child[]) => makeDiv('adm-cards', content);
const pair = (...content: Child[]) => makeDiv('adm-cards is-pair', content);

function overview({ accounts, usage, series }: ServiceNumbers): HTMLElement {
  const ofAll = (count: number) => `${percentOf(count, accounts.total)}% of accounts`;
  const weekTrend = trend(usage.done_7, usage.done_prev_7, 'percent');
  const since = series.active_since;
  const [first] = series.active;
  return section(
    'Overview',
    cards(
      statCard('Accounts', formatCount(accounts.total), [trend(accounts.new_7, 0), ' this week']),
      statCard('Active today', formatCount(accounts.active_today), ofAll(accounts.active_today)),
      statCard('Active, 7 days', formatCount(accounts.active_7), [
        trend(accounts.active_7, accounts.active_prev_7),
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
      dayChart('New accounts per day', series.signups),
      dayChart(
        'Active accounts per day',
        series.active,
        since && first && since > first.day && `Counted from ${shortDateLabel(since)}`,
      ),
    ),
  );
}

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

function sources(
  { sources: { answers, other, noted, invited, direct, refs, utm } }: ServiceInsights,
  total: number,
) {
  const answered = answers.reduce((sum, { n }) => sum + n, 0);
  return section(
    'Where they come from',
    pair(
      titledCard(
        'Where did you hear about Orvane?',
        makeDiv('adm-about', `${formatCount(answered)} of ${formatCount(total)} accounts answered`),
        answers.map(({ source, n }) => meterRow(heardFrom.get(source) ?? source, n, answered)),
        other.map((text) => buildElement('blockquote', { class: 'adm-quote' }, text)),
      ),
      titledCard(
        'First visit',
        makeDiv('adm-about', `Noted for ${formatCount(noted)} accounts`),
        factRow('Came from a share invite', formatCount(invited)),
        factRow('Typed it in or no referrer', formatCount(direct)),
        refs.length > 0
          ? refs.map(({ name, n }) => factRow(name, formatCount(n)))
          : makeDiv('adm-about', 'No referring sites yet'),
        utm.map(({ name, n }) => factRow(`utm_source: ${name}`, formatCount(n))),
      ),
    ),
  );
}

function retention({ cohorts, tracked_since: since, activation }: ServiceInsights): HTMLElement {
  const { eligible, activated, rule } = activation;
  const share = (count: number | null, n: number) => (count === null ? '—' : `${percentOf(count, n)}%`);
  return section(
    'Retention',
    pair(
      titledCard(
        'Still using it',
        makeDiv(
          'adm-about',
          'Share of each week’s new accounts that came back in their first, second and fourth week',
        ),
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
        since && makeDiv('adm-about', `Days used are counted from ${shortDateLabel(since)}`),
      ),
      statCard(
        'Activated',
        eligible ? `${percentOf(activated, eligible)}%` : '—',
        `${formatCount(activated)} of ${formatCount(eligible)} · ${rule}`,
      ),
    ),
  );
}

const features = [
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
] as const;

/** Tells how many there are of something in the plans, and in how many accounts. */
function countsIn({ parts }: ServiceNumbers) {
  return {
    count: (name: string) => formatCount(parts[name]?.n ?? 0),
    inAccounts: (name: string) => `in ${formatCount(parts[name]?.accounts ?? 0)} accounts`,
  };
}

function growth({ accounts }: ServiceNumbers): HTMLElement {
  const { begun, total, active_7: active } = accounts;
  return section(
    'Accounts and growth',
    pair(
      titledCard(
        'From signing up to staying',
        meterRow('Began to sign up', begun, begun),
        meterRow('Made an account', total, begun),
        meterRow('Active, 7 days', active, begun),
      ),
      titledCard(
        'Accounts',
        accountFacts.map(([key, label]) => factRow(label, formatCount(accounts[key]))),
      ),
    ),
  );
}

function featuresSection(numbers: ServiceNumbers): HTMLElement {
  const { accounts, parts } = numbers;
  const { count, inAccounts } = countsIn(numbers);
  return section(
    'Features',
    titledCard(
      'What they use',
      makeDiv('adm-about', `Accounts using each, of ${formatCount(accounts.total)}`),
      features.map(([key, label]) => meterRow(label, parts[key]?.accounts ?? 0, accounts.total)),
    ),
    cards(
      statCard('Pillars', count('pillars'), inAccounts('pillars')),
      statCard(
        'Goals',
        count('goals'),
        `${count('goalsActive')} active · ${count('goalsSomeday')} someday · ${count('goalsAchieved')} achieved`,
      ),
      statCard('On the Vision board', count('vision'), inAccounts('vision')),
      statCard('Milestones', count('milestones'), `${count('milestonesReached')} reached`),
    ),
  );
}

function phoneSection(numbers: ServiceNumbers): HTMLElement {
  const { count, inAccounts } = countsIn(numbers);
  return section(
    'Phone app',
    cards(
      statCard('Phones with the app', count('phone'), inAccounts('phone')),
      statCard('Phones used, 7 days', count('phonesUsed')),
      statCard('Widget presses, 7 days', count('presses'), 'ticks, unticks, Tomorrow'),
      statCard('Note widget edits, 7 days', count('noteEdits')),
      statCard('Browser notifications', count('push'), 'subscriptions'),
    ),
  );
}

function usageSection(numbers: ServiceNumbers): HTMLElement {
  const { usage } = numbers;
  const { count, inAccounts } = countsIn(numbers);
  return section(
    'Usage',
    cards(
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
      statCard('Repeating tasks', count('repeating'), inAccounts('repeating')),
      statCard('Lists', count('lists'), inAccounts('lists')),
      statCard('Custom views', count('views'), inAccounts('views')),
      statCard('Notes', count('notes'), `in ${count('notebooks')} notebooks`),
      statCard('Habits', count('habits'), `${count('checkins')} check-ins, 7 days`),
      statCard('Events in Orvane', count('events'), 'Orvane-only calendar'),
      statCard('Reminders set', count('reminders'), 'on open tasks and habits'),
    ),
  );
}

function googleSection(numbers: ServiceNumbers): HTMLElement | undefined {
  const { gcal, calendars, calendarErrors } = numbers.parts;
  if (!gcal) return undefined;
  const { count, inAccounts } = countsIn(numbers);
  return section(
    'Google',
    cards(
      statCard('Calendar connected', formatCount(gcal.n), 'accounts'),
      statCard('Calendars syncing', formatCount(calendars?.n ?? 0)),
      statCard('Google Tasks lists in sync', count('gtasks'), inAccounts('gtasks')),
      statCard('Calendar sync failing', formatCount(calendarErrors?.n ?? 0), 'last sync had an error'),
    ),
  );
}

function sharingSection({ sharing, parts }: ServiceNumbers): HTMLElement {
  const { by_kind: kinds, invites_30: sent, accepted_30: accepted } = sharing;
  const rows = kinds.map(({ kind, shared, members, waiting }) => [
    kind.charAt(0).toUpperCase() + kind.slice(1),
    ...[shared, members, waiting].map(formatCount),
  ]);
  return section(
    'Sharing',
    pair(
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
        factRow('Accepted', `${formatCount(accepted)} · ${percentOf(accepted, sent)}%`),
        factRow('Accounts sharing', formatCount(parts.sharing?.accounts ?? 0)),
      ),
    ),
  );
}

/** Leads to the sections below. */
function sectionLinks(sections: readonly HTMLElement[]): HTMLElement {
  return buildElement(
    'nav',
    { class: 'adm-sections', 'aria-label': 'Sections' },
    sections.map((each) =>
      makeButton('', () => each.scrollIntoView(), each.querySelector('h2')?.textContent ?? ''),
    ),
  );
}

/** How the whole service does, section by section. */
export function renderNumbers(numbers: ServiceNumbers, insights: Report<ServiceInsights>): HTMLElement {
  const { accounts, health } = numbers;
  const { reply } = insights;
  const sections = [
    overview(numbers),
    growth(numbers),
    ...(reply
      ? [sources(reply, accounts.total), retention(reply)]
      : [section('Where they come from', makeDiv('adm-about', insights.error || 'Loading…'))]),
    usageSection(numbers),
    featuresSection(numbers),
    googleSection(numbers) ?? [],
    sharingSection(numbers),
    phoneSection(numbers),
    section(
      'Health',
      cards(
        statCard(
          'Average data per account',
          formatData(health.avg_bytes),
          health.max_bytes !== null && `largest ${formatData(health.max_bytes)}`,
        ),
        statCard(
          'Widget presses waiting',
          countsIn(numbers).count('pressesWaiting'),
          'not applied after 1 hour',
        ),
      ),
    ),
  ].flat();
  return makeDiv('', sectionLinks(sections), sections);
}
