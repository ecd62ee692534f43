import './figures.css';
import { shortDateLabel } from '#foundation/dates.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import type { DayCount } from './admin-reports.ts';

type Maybe<Value> = Value | null | undefined;

/** A number for people, or a dash where there is none. */
export function formatCount(count: Maybe<number>): string {
  return count === null || count === undefined ? '—' : Math.round(count).toLocaleString('en-US');
}

/** Which share of a whole a part is, in percent. */
export function percentOf(part: Maybe<number>, whole: Maybe<number>): number {
  return part && whole ? Math.round((part / whole) * 100) : 0;
}

/** How much more or less there is than before, in numbers or in percent; nothing where it can't be said. */
export function trendText(now: number, before: number, unit: 'count' | 'percent' = 'count'): Child {
  if (unit === 'percent' && before === 0) return undefined;
  const change = unit === 'percent' ? Math.round(((now - before) / before) * 100) : now - before;
  const size = `${Math.abs(change)}${unit === 'percent' ? '%' : ''}`;
  return change < 0 ? makeSpan('adm-down', `−${size}`) : makeSpan('adm-up', `+${size}`);
}

/** How much room data take; megabytes keep their decimal, so that a column of them is read at a glance. */
export function adminBytes(bytes: Maybe<number>): string {
  const [kilo, mega] = [1024, 1024 ** 2];
  if (bytes === null || bytes === undefined) return '—';
  if (bytes >= mega) return `${(bytes / mega).toFixed(1)} MB`;
  return bytes >= kilo ? `${Math.round(bytes / kilo)} KB` : `${bytes} B`;
}

/** A number on a card, with a few words about it. */
export function statCard(label: string, value: string, about: Child = ''): HTMLElement {
  return makeDiv(
    'adm-card adm-stat',
    makeSpan('adm-label', label),
    makeSpan('adm-value', value),
    about && makeSpan('adm-about', about),
  );
}

/** A line in small letters. */
export function smallLine(...content: Child[]): HTMLElement {
  return makeDiv('adm-about', content);
}

/** A card with a heading. */
export function titledCard(title: string, ...content: Child[]): HTMLElement {
  return makeDiv('adm-card', buildElement('h3', null, title), content);
}

/** A name with its number. */
export function factRow(name: string, value: string): HTMLElement {
  return makeDiv('adm-row', makeSpan('', name), makeSpan('adm-number', value));
}

/** A step on a way on which some stay behind: its bar is as wide as the share that has come so far. */
export function funnelStep(name: string, count: number, whole: number): HTMLElement {
  const width = Math.max(4, percentOf(count, whole));
  return makeDiv(
    'adm-step',
    makeSpan('', name),
    buildElement('span', { class: 'adm-step-bar', style: { '--part': `${width}%` } }),
    makeSpan('adm-number', formatCount(count)),
  );
}

/** A name with its share of a whole, drawn as well. */
export function meterRow(name: string, count: number, whole: number): HTMLElement {
  const percent = percentOf(count, whole);
  return makeDiv(
    'adm-row',
    makeSpan('', name),
    progressBar(percent / 100),
    makeSpan('adm-number', `${formatCount(count)} · ${percent}%`),
  );
}

/** How much there was on each of the last days. */
export function dailyBars(title: string, days: readonly DayCount[], note: Child = ''): HTMLElement {
  const most = Math.max(1, ...days.map(({ n }) => n));
  const [first] = days;
  return titledCard(
    title,
    buildElement(
      'div',
      { class: 'adm-bars', role: 'img', 'aria-label': `${title}, last ${days.length} days` },
      days.map(({ day, n }) =>
        buildElement('span', {
          title: `${shortDateLabel(day)}: ${n}`,
          style: { '--part': `${percentOf(n, most)}%` },
        }),
      ),
    ),
    makeDiv(
      'adm-axis',
      [first, days[Math.floor(days.length / 2)]].map((at) => makeSpan('', at && shortDateLabel(at.day))),
      makeSpan('', 'Today'),
    ),
    note && makeSpan('adm-about', note),
  );
}

/** A table; what a column with numbers holds stands under its heading. */
export function figureTable(
  name: string,
  columns: readonly { readonly head: Child; readonly isNumber?: boolean; readonly sort?: string }[],
  rows: readonly (readonly Child[])[],
): HTMLElement {
  const align = (at: number) => (columns[at]?.isNumber ? 'is-number' : '');
  return buildElement(
    'div',
    { class: 'adm-scroll', tabIndex: 0, role: 'region', 'aria-label': name },
    buildElement(
      'table',
      { class: 'adm-table' },
      buildElement(
        'thead',
        null,
        buildElement(
          'tr',
          null,
          columns.map(({ head, sort }, at) =>
            head
              ? buildElement('th', { scope: 'col', class: align(at), 'aria-sort': sort }, head)
              : buildElement('td', null),
          ),
        ),
      ),
      buildElement(
        'tbody',
        null,
        rows.map((cells) =>
          buildElement(
            'tr',
            null,
            cells.map((cell, at) => buildElement('td', { class: align(at) }, cell)),
          ),
        ),
      ),
    ),
  );
}
