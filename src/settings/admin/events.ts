import { currentTimeZone } from '#foundation/dates.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { EventReport } from './admin-reports.ts';
import { figureTable, formatCount, smallLine } from './figures.ts';

/** An id as far as it takes to tell it from others, all of it on pointing there. */
function shortId(id: string | null): Child {
  if (!id) return '—';
  const text = id.length > 14 ? `${id.slice(0, 6)}…${id.slice(-6)}` : id;
  return buildElement('span', { title: id }, text);
}

/** An address, which is cut if it is long. Pointing there shows all of it. */
const shownEmail = (email: string) => buildElement('span', { class: 'adm-email', title: email }, email);

const details = (props: Readonly<Record<string, unknown>> | null): string =>
  Object.entries(props ?? {})
    .map(([key, value]) => `${key}: ${value}`)
    .join(' · ');

/** How many there were of each event: lately for all accounts, over a longer time for one. */
function countsCard(counts: NonNullable<EventReport['counts']>, isOfOne: boolean): HTMLElement {
  const about = isOfOne ? 'By event — last 7 and 45 days' : 'By event, every account — last day and 7 days';
  const heads = isOfOne ? ['7 days', '45 days'] : ['1 day', '7 days'];
  const rows = counts.map(({ name, d1, d7, d45 }) => [
    name,
    ...(isOfOne ? [d7, d45 ?? 0] : [d1 ?? 0, d7]).map(formatCount),
  ]);
  return makeDiv(
    'adm-card',
    smallLine(about),
    rows.length > 0
      ? figureTable('By event', [{ head: 'Event' }, ...heads.map((head) => ({ head, isNumber: true }))], rows)
      : 'No events yet.',
  );
}

function newestCard(rows: NonNullable<EventReport['rows']>, isOfOne: boolean): HTMLElement {
  const moments = new Intl.DateTimeFormat('en-US', {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    second: '2-digit',
    timeZone: currentTimeZone(),
  });
  const heads = ['When', ...(isOfOne ? [] : ['Account']), 'Event', 'Item', 'Source', 'Device', 'Details'];
  return makeDiv(
    'adm-card',
    smallLine(`Newest ${rows.length}`),
    figureTable(
      'Newest events',
      heads.map((head) => ({ head })),
      rows.map((row) => [
        moments.format(new Date(row.at)),
        ...(isOfOne ? [] : [row.email ? shownEmail(row.email) : '—']),
        row.name,
        row.object_type ? [row.object_type, ' ', shortId(row.object_id)] : '—',
        row.source ?? '—',
        shortId(row.device),
        details(row.props),
      ]),
    ),
  );
}

/** What has happened in the application lately: in one account, or in all. */
export function renderEvents(report: EventReport): HTMLElement {
  const { email, missing, counts = [], older = [], rows = [] } = report;
  if (missing) return smallLine(`No account with the email ${email}.`);
  const isOfOne = !!email;
  return makeDiv(
    'adm-section',
    countsCard(counts, isOfOne),
    isOfOne &&
      older.length > 0 &&
      makeDiv(
        'adm-card',
        smallLine('Before the last 45 days (counts only)'),
        makeDiv(
          'adm-chips',
          older.map(({ name, n }) => makeSpan('adm-chip', `${name} ${formatCount(n)}`)),
        ),
      ),
    rows.length > 0 && newestCard(rows, isOfOne),
  );
}
