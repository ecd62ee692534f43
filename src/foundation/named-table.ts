/**
 * A table that is looked up by names from outside, such as stored kinds and typed addresses: it holds nothing but
 * its entries, so "constructor" finds nothing.
 */
export function namedTable<Entry>(entries: Record<string, Entry>): Readonly<Record<string, Entry>> {
  return Object.assign(Object.create(null), entries);
}
