import { buildIcon } from '#foundation/ui/icons.ts';

const helpedPages = [
  'planhome',
  'pillars',
  'balance',
  'vision',
  'matrix',
  'reviewnow',
  'belt',
  'habitreview',
  'planner',
  'dailyplan',
  'week',
] as const;

/** The id of a page that has an explanation. */
export type HelpedPage = (typeof helpedPages)[number];

/** The kind of window that explains a page. */
export const pageHelpKind = 'help-sheet-back';

/** The light bulb icon of the help button. */
export function helpBulbIcon(): SVGSVGElement {
  const icon = buildIcon('M9 17.5h6M10 21h4M9 17.5c0-2.6-3-3.6-3-7.5a6 6 0 0 1 12 0c0 3.9-3 4.9-3 7.5');
  icon.setAttribute('stroke-width', '1.8');
  return icon;
}

/** Whether a page has an explanation. */
export function hasPageHelp(page: string): page is HelpedPage {
  return (helpedPages as readonly string[]).includes(page);
}
