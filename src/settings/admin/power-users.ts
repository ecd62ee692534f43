/*
 * Draws the table of accounts, whose headings are buttons that sort it. The `columns` list drives
 * the headings, the sort keys and the cells alike. A press on a heading writes a new order to the
 * `order` signal, and renderPowerUsers reads it on the next drawing; living outside that function,
 * the order outlasts a redraw.
 */
import { shortDateLabel } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { AccountNumbers } from './admin-reports.ts';
import { adminBytes, figureTable, formatCount, smallLine } from './figures.ts';

type Column = keyof AccountNumbers;

/**
 * `kind` decides whether a column is aligned as numbers and which way its first sorting goes; how
 * a value is written is up to cell().
 */
const columns: readonly {
  readonly id: Column;
  readonly label: string;
  readonly kind: 'text' | 'day' | 'number';
}[] = [
  { id: 'email', label: 'Email', kind: 'text' },
  { id: 'days_30', label: 'Days used, 30', kind: 'number' },
  { id: 'days_7', label: 'Days used, 7', kind: 'number' },
  { id: 'last_active', label: 'Last active', kind: 'day' },
  { id: 'joined', label: 'Joined', kind: 'day' },
  { id: 'tasks', label: 'Tasks', kind: 'number' },
  { id: 'done_30', label: 'Done, 30 days', kind: 'number' },
  { id: 'lists', label: 'Lists', kind: 'number' },
  { id: 'habits', label: 'Habits', kind: 'number' },
  { id: 'notes', label: 'Notes', kind: 'number' },
  { id: 'pillars', label: 'Pillars', kind: 'number' },
  { id: 'google', label: 'Google', kind: 'text' },
  { id: 'phone', label: 'Phone app', kind: 'text' },
  { id: 'bytes', label: 'Data', kind: 'number' },
];

interface Order {
  readonly by: Column;
  readonly isDescending: boolean;
}

const order = new Signal<Order>({ by: 'days_30', isDescending: true });

/** The accounts in the order of a column; those without a value there come last either way. */
function sortAccounts(accounts: readonly AccountNumbers[], { by, isDescending }: Order): AccountNumbers[] {
  const sign = isDescending ? -1 : 1;
  // toSorted leaves the given array alone and keeps accounts with equal values in the order they
  // came.
  return accounts.toSorted((one, other) => {
    const [a, b] = [one[by] ?? null, other[by] ?? null];
    // Returned before `sign` is applied, which is why missing values stay last when the direction
    // turns.
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    // Descending, 3 against 9 gives −1 × (3 − 9) = 6, so 9 comes first. True and false count as 1
    // and 0.
    return sign * (typeof a === 'string' ? a.localeCompare(String(b)) : Number(a) - Number(b));
  });
}

function cell(account: AccountNumbers, id: Column, openEvents: (email: string) => void): Child {
  // A database from before there was the column tells nothing.
  const value = account[id] ?? null;
  // Only a missing value gives a dash; 0 and false are values and are written out below.
  if (value === null) return '—';
  if (id === 'email') {
    const button = makeButton('adm-email', () => openEvents(account.email), account.email);
    button.title = account.email;
    return button;
  }
  if (id === 'last_active' || id === 'joined')
    return `${shortDateLabel(String(value))}, ${String(value).slice(0, 4)}`;
  if (id === 'bytes') return adminBytes(Number(value));
  return typeof value === 'boolean' ? (value ? 'Yes' : 'No') : formatCount(Number(value));
}

/** The accounts, those that use the application most before the others. */
export function renderPowerUsers(
  accounts: readonly AccountNumbers[],
  openEvents: (email: string) => void,
): HTMLElement {
  const { by, isDescending } = order.value;
  const heads = columns.map(({ id, label, kind }) => {
    const isSorted = by === id;
    const sort = () => {
      // A second press turns the order round; a newly chosen column starts descending, or
      // ascending if it holds text.
      order.value = { by: id, isDescending: isSorted ? !isDescending : kind !== 'text' };
    };
    const arrow = isSorted ? (isDescending ? ' ↓' : ' ↑') : '';
    const head = makeButton('', sort, `${label}${arrow}`);
    head.ariaLabel = `Sort by ${label}`;
    const sorted = isDescending ? 'descending' : 'ascending';
    return { head, isNumber: kind === 'number', ...(isSorted && { sort: sorted }) };
  });
  return makeDiv(
    'adm-card',
    smallLine(plural(accounts.length, 'account')),
    figureTable(
      'Accounts',
      heads,
      sortAccounts(accounts, order.value).map((account) =>
        columns.map(({ id }) => cell(account, id, openEvents)),
      ),
    ),
  );
}
