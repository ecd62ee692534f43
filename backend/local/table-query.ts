/*
 * Translates a request on a table into one SQL statement with separate values. Names are checked
 * against the catalog before they enter the text, while values go into a list and leave only a
 * placeholder behind. Reading builds a select, and the other methods build an insert, update or
 * delete. Results that are sent back are wrapped so that the database itself produces the JSON.
 * What cannot be translated is refused.
 */
import type { Catalog, Table } from './catalog.ts';
import { type Call, Refusal, readJson, readRowNames } from './exchange.ts';

/** One statement with its values, and how its result is answered. */
export interface Query {
  text: string;
  /**
   * The value for $1 is at index 0, so the order must not change after the text is built.
   */
  values: unknown[];
  status: number;
  /** Whether the column "body" of the first row is sent back. */
  answers: boolean;
}

/**
 * The operator "in" is missing here because where() handles it separately.
 */
const comparisons = new Map([
  ['eq', '='],
  ['gt', '>'],
]);
/** The most rows that a host gives in one answer, however many there are. */
export const answerLimit = 1000;

/**
 * These query parameters steer the statement; where() treats any other parameter as a filter on a
 * column.
 */
const instructions = ['select', 'order', 'limit', 'on_conflict'];

/**
 * A request on a table as SQL. Every name in it has to be one from the schema, and every value is passed separately.
 */
export function tableQuery(catalog: Catalog, name: string, call: Call): Query {
  const table = catalog.tables.get(name);
  if (!table) throw new Refusal(404, { code: '42P01', message: `Could not find the table "${name}"` });
  const target = `public."${name}"`;
  const values: unknown[] = [];
  // push() returns the new length, which is exactly the number of the placeholder: the first value
  // becomes $1.
  const place = (value: unknown) => `$${values.push(value)}`;

  const select = call.query.get('select') ?? '*';
  const shown = select === '*' ? '*' : columnList(table, select.split(','));
  if (call.method === 'GET') {
    const rows = `select ${shown} from ${target}${where(table, call, place)}${order(table, call)}${limit(call, place)}`;
    return { text: asList(rows), values, status: 200, answers: true };
  }

  // The header can hold several wishes, as in "return=representation,
  // resolution=merge-duplicates".
  const prefer = String(call.headers.prefer ?? '')
    .split(',')
    .map((wish) => wish.trim());
  const answers = prefer.includes('return=representation');
  const duplicates = prefer.find((wish) => wish.startsWith('resolution='))?.slice('resolution='.length);
  const statement = change(table, target, call, place, duplicates);
  return {
    text: answers ? asList(`${statement} returning ${shown}`) : statement,
    values,
    status: call.method === 'POST' ? 201 : answers ? 200 : 204,
    answers,
  };
}

type Place = (value: unknown) => string;

function change(table: Table, target: string, call: Call, place: Place, duplicates?: string): string {
  if (call.method !== 'DELETE') {
    const names = call.method === 'POST' ? readRowNames(call) : Object.keys(readJson(call));
    const columns = columnList(table, names);
    // An insert or update takes its columns from the names in the body, so columns that were not
    // sent keep their default or present value.
    const text = call.body.toString('utf8');
    // The text is passed on as it came, because the database reads each value by the type of its column.
    const read = text.trimStart().startsWith('[') ? 'json_populate_recordset' : 'json_populate_record';
    const sent = `select ${columns} from ${read}(null::${target}, ${place(text)}::json)`;
    if (call.method === 'POST') {
      const rules: Record<string, string> = {
        'merge-duplicates': `do update set ${overwrite(names)}`,
        'ignore-duplicates': 'do nothing',
      };
      // Without a known resolution there is no rule, so the insert stays plain and a duplicate
      // makes it fail.
      const rule = rules[duplicates ?? ''];
      return `insert into ${target} (${columns}) ${sent}${rule ? ` on conflict (${conflictColumns(table, call)}) ${rule}` : ''}`;
    }
    return `update ${target} set (${columns}) = (${sent})${whereSome(table, call, place)}`;
  }
  return `delete from ${target}${whereSome(table, call, place)}`;
}

/**
 * json_agg gives null for no rows, so coalesce turns that into an empty list.
 */
function asList(rows: string): string {
  return `with answer as (${rows}) select coalesce(json_agg(answer), '[]')::text as body from answer`;
}

/**
 * Unless the request names the columns, the key of the table decides what a duplicate is.
 */
function conflictColumns(table: Table, call: Call): string {
  return columnList(table, call.query.get('on_conflict')?.split(',') ?? table.key);
}

/**
 * "excluded" is the row that was to be inserted. Columns that were not sent keep their values.
 */
function overwrite(names: string[]): string {
  return names.map((name) => `"${name}" = excluded."${name}"`).join(', ');
}

/**
 * Joins the filters with "and". With an integer column, "rev=eq.5" becomes "rev" =
 * $1::text::integer, so the database reads the value by the type of the column.
 */
function where(table: Table, call: Call, place: Place): string {
  const conditions = [...call.query]
    .filter(([name]) => !instructions.includes(name))
    .map(([name, filter]) => {
      const [, operator = '', value = ''] = /^(\w+)\.(.*)$/s.exec(filter) ?? [];
      const among = operator === 'in' && /^\((.*)\)$/s.exec(value)?.[1];
      // The type is checked because "in.()" gives an empty text, which is a valid list that
      // matches nothing.
      if (typeof among === 'string') {
        return `${columnList(table, [name])} = any(string_to_array(${place(among)}::text, ',')::${table.columns.get(name)}[])`;
      }
      const comparison = comparisons.get(operator);
      if (!comparison) throw notUnderstood(`${name}=${filter}`);
      return `${columnList(table, [name])} ${comparison} ${place(value)}::text::${table.columns.get(name)}`;
    });
  return conditions.length > 0 ? ` where ${conditions.join(' and ')}` : '';
}

/** The filter of a change. A change without one is always a mistake. */
function whereSome(table: Table, call: Call, place: Place): string {
  // Limit and order are not filters, so a change with just "limit=1" is refused too.
  const conditions = where(table, call, place);
  if (!conditions) throw new Refusal(400, { code: '21000', message: 'Say which rows to change.' });
  return conditions;
}

function order(table: Table, call: Call): string {
  const wanted = call.query.get('order');
  if (!wanted) return '';
  const columns = wanted.split(',').map((part) => {
    // "rev.desc" becomes "rev" desc. A part that does not fit the pattern leaves an empty name,
    // which columnList() refuses.
    const [, name = '', direction = 'asc'] = /^(\w+)(?:\.(asc|desc))?$/.exec(part) ?? [];
    return `${columnList(table, [name])} ${direction}`;
  });
  return ` order by ${columns.join(', ')}`;
}

function limit(call: Call, place: Place): string {
  const wanted = call.query.get('limit');
  if (wanted === null) return ` limit ${answerLimit}`;
  // Nine digits always fit into an integer of the database, so the cast cannot overflow.
  if (!/^\d{1,9}$/.test(wanted)) throw notUnderstood(`limit=${wanted}`);
  // A wish for 5000 rows still gives 1000.
  return ` limit least(${place(wanted)}::text::integer, ${answerLimit})`;
}

/**
 * Each column name passes through here before it enters a statement. A name that is not in the
 * table is refused, which is why putting it in quotes is enough. An empty list is refused as well,
 * because it would leave broken SQL.
 */
function columnList(table: Table, names: string[]): string {
  const unknown = names.find((name) => !table.columns.has(name));
  if (unknown !== undefined) {
    throw new Refusal(400, { code: '42703', message: `Could not find the column "${unknown}"` });
  }
  if (names.length === 0) throw notUnderstood('no columns');
  return names.map((name) => `"${name}"`).join(', ');
}

function notUnderstood(text: string): Refusal {
  return new Refusal(400, { code: 'PGRST100', message: `Could not understand "${text}"` });
}
