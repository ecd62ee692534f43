import './orvane-home.css';
import { minutesNow, thisHour, todayKey } from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import { homeSummary, type LongTermRow, type ShortTermRow } from '#plan/planning/home-summary.ts';
import { hasScreen, type PageContext } from '#shell/page-builders.ts';
import { plannerTabEntries, plannerTabIcon } from '#shell/planner-tab.ts';

/** A row with something to continue: its name, its state, and the button that opens it. */
function homeRow(
  icon: SVGSVGElement,
  title: Child,
  facts: Child,
  action: { label: string; isHot?: boolean; run: () => void },
): HTMLElement {
  const button = makeButton(
    action.isHot ? 'mini-btn is-main ah-go' : 'mini-btn ah-go',
    action.run,
    action.label,
  );
  const row = buildElement(
    'li',
    { class: 'ah-row' },
    makeSpan('ah-ic', icon),
    makeDiv('ah-text', makeDiv('ah-title wrap-row', title), makeDiv('ah-facts', facts)),
    button,
    buildElement('span', { class: 'ah-chev', 'aria-hidden': 'true' }, '›'),
  );
  wholeCardOpener(row, action.run);
  return row;
}

function shortTermRow({ go }: PageContext, row: ShortTermRow): HTMLElement {
  const { tab, title, planned, facts, action, hot } = row;
  const entry = plannerTabEntries.find((each) => each.tab === tab);
  const chip = makeSpan(
    ['ah-chip', planned && 'is-ok', hot && 'is-late'].filter(Boolean).join(' '),
    planned ? 'Planned' : 'Not planned',
  );
  return homeRow(
    entry ? plannerTabIcon(entry, 18) : buildIcon(iconPaths.today, 18),
    [buildElement('h3', null, title), chip],
    facts.map(({ text, late }, index) => [index > 0 && ' · ', late ? makeSpan('ah-late', text) : text]),
    { label: action, isHot: hot, run: () => go('planner', tab) },
  );
}

const pageIcons = { goals: 'goals', pillars: 'pillars', vision: 'image' } as const;

function longTermRow({ go }: PageContext, { page, title, count }: LongTermRow): HTMLElement {
  const icon = buildIcon(iconPaths[pageIcons[page]], 18);
  const row = homeRow(icon, buildElement('h3', null, title), count, { label: 'Open', run: () => go(page) });
  const button = row.querySelector('button');
  if (button) button.ariaLabel = `Open ${title}`;
  return row;
}

function column(title: string, rows: readonly HTMLElement[]): Child {
  if (rows.length === 0) return undefined;
  return buildElement(
    'section',
    { class: 'ah-col' },
    buildElement('h2', { class: 'ah-h' }, title),
    buildElement('ul', { class: 'ah-card' }, rows),
  );
}

/** The home page of planning. It shows what to plan next, and the long-term goals. */
export function renderOrvaneHome(context: PageContext): HTMLElement {
  const { short, long } = homeSummary(context.store.data, todayKey(), minutesNow(thisHour()));
  const reachable = long.filter(({ page }) => hasScreen(page));
  return makeDiv(
    'view ah-view',
    buildElement('h1', { class: 'page-title' }, 'Orvane'),
    makeDiv(
      'ah-cols',
      column(
        'Short term',
        short.map((row) => shortTermRow(context, row)),
      ),
      column(
        'Long term',
        reachable.map((row) => longTermRow(context, row)),
      ),
    ),
  );
}
