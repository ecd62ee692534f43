/** The icons that a link of the sidebar can carry, by name, with what they are called. */
export const linkIcons: ReadonlyMap<string, string> = new Map([
  ['today', 'Calendar'],
  ['week', 'Lines'],
  ['pillars', 'Columns'],
  ['goals', 'Target'],
  ['check', 'Tick'],
  ['note', 'Page'],
  ['spark', 'Star'],
  ['clock', 'Clock'],
  ['filter', 'Funnel'],
  ['flag', 'Flag'],
  ['heart', 'Heart'],
  ['home', 'Home'],
  ['money', 'Money'],
  ['body', 'Body'],
  ['people', 'People'],
  ['book', 'Book'],
  ['tool', 'Tool'],
  ['map', 'Map'],
  ['inbox', 'Inbox'],
  ['bolt', 'Bolt'],
]);

/** Whether a value names an icon that a link can carry. */
export function isLinkIcon(value: unknown): value is string {
  return typeof value === 'string' && linkIcons.has(value);
}
