import { clockTextOfMoment, dateKeyOf, shortDateLabel } from '#foundation/dates.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import type { EventReport } from './admin-reports.ts';
import { figureTable, formatCount, titledCard } from './figures.ts';

/** An id as far as it takes to tell it from others, all of it on pointing there. */
function shortId(id: string | null): Child {
  if (!id) return '—';
  const text = id.length > 14 ? `${id.slice(0, 6)}…${id.slice(-6)}` : id;
  return buildElement('span', { title: id }, text);
}

const details = (props: Readonly<Record<string, unknown>> | null): string =>
  Object.entries(props ?? {})
    .map(([key, value]) => `${key}: ${value}`)
    .join(' · ');

/** What has happened in the application lately: in one account, or in all. */
export function renderEvents({ missing, counts = [], rows = [] }: EventReport, email: string): HTMLElement {
  if (missing) return makeDiv('adm-about', `No account with the email ${email}.`);
  return makeDiv(
    'adm-section',
    buildElement('h2', null, 'Events'),
    titledCard(
      'By event',
      counts.length === 0
        ? 'No events yet.'
        : figureTable(
            'By event',
            [{ head: 'Event' }, ...['1 day', '7 days', '45 days'].map((head) => ({ head, isNumber: true }))],
            counts.map(({ name, d1, d7, d45 }) => [name, formatCount(d1), formatCount(d7), formatCount(d45)]),
          ),
    ),
    rows.length > 0 &&
      titledCard(
        `Newest ${rows.length}`,
        figureTable(
          'Newest events',
          ['When', ...(email ? [] : ['Account']), 'Event', 'Item', 'Source', 'Device', 'Details'].map(
            (head) => ({
              head,
            }),
          ),
          rows.map((row) => [
            `${shortDateLabel(dateKeyOf(row.at))}, ${clockTextOfMoment(row.at)}`,
            ...(email ? [] : [row.email]),
            row.name,
            row.object_type ? [row.object_type, ' ', shortId(row.object_id)] : '—',
            row.source ?? '—',
            shortId(row.device),
            details(row.props),
          ]),
        ),
      ),
  );
}
