/*
 * Draws the admin page: a bar with the time and a refresh button, a side navigation, and the
 * chosen tab. The tab and the account whose events are shown are kept in `shown`, and changing
 * them leads to a new drawing. While drawing, the bar asks for the reports that the tab lists, and
 * the tab then shows each answer, its error or a loading line. People who are not admins get a
 * short notice before any report is asked for.
 */
import './admin-page.css';
import { isAdminEmail } from '#cloud/account/account-access.ts';
import type { AccountSync } from '#cloud/engines.ts';
import type { IsoTime } from '#foundation/basic-types.ts';
import { isDevBuild } from '#foundation/build-settings.ts';
import { currentTimeZone } from '#foundation/dates.ts';
import { reactive } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { glideTo } from '#foundation/ui/reduced-motion.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { accountsReport, eventsReport, insightsReport, numbersReport, type Report } from './admin-reports.ts';
import { renderAnnouncements } from './announcements.ts';
import { renderEvents } from './events.ts';
import { smallLine } from './figures.ts';
import { numbersSections, renderNumbers } from './numbers.ts';
import { renderPowerUsers } from './power-users.ts';

/** What a tab is drawn from. */
interface TabContext {
  readonly sync: AccountSync;
}

type TabId = 'numbers' | 'people' | 'events' | 'announce';

interface AdminTab {
  readonly title: string;
  /** What it shows; asked for when the tab is opened. */
  readonly reports: readonly Report<unknown>[];
  /** What the first of them is asked with. */
  readonly body?: () => object;
  /** When what it shows was true. */
  readonly at?: () => IsoTime | undefined;
  draw(context: TabContext): Child;
}

/**
 * Lives outside the drawing functions, so the choice survives each redraw.
 */
const shown = reactive({
  tab: 'numbers' as TabId,
  /** The account whose events are shown; empty for all. */
  eventsOf: '',
});

function shownReport<Reply>(report: Report<Reply>, draw: (reply: Reply) => HTMLElement): Child {
  // The error comes first because a report can hold one beside an older answer. A failed refresh
  // therefore hides the old figures, and they return while the next attempt is loading.
  if (report.error) return buildElement('p', { class: 'adm-problem', role: 'alert' }, report.error);
  return report.reply ? draw(report.reply) : smallLine('Loading…');
}

function openAccountEvents(email: string): void {
  shown.eventsOf = email;
  // Without this, `need` would find the previous answer and ask nothing, and the events of the
  // other account would stay. Forgetting also makes an answer still on its way count for nothing.
  eventsReport.forget();
  shown.tab = 'events';
}

/** Chooses between the events of all accounts and those of one. */
function renderEventPicker(): HTMLElement {
  const { eventsOf } = shown;
  const known = (accountsReport.reply ?? []).map(({ email }) => email);
  const emails = known.toSorted((one, other) => one.localeCompare(other));
  // The list of accounts may not be loaded yet, or may lack this one. Adding it in front lets the
  // picker still show what is chosen.
  if (eventsOf && !known.includes(eventsOf)) emails.unshift(eventsOf);
  const choices = [{ id: '', label: 'All accounts' }, ...emails.map((id) => ({ id, label: id }))];
  const picker = selectControl('Account', eventsOf, choices, openAccountEvents);
  picker.dataset.keepSelect = '';
  return buildElement('label', { class: 'adm-account' }, makeSpan('adm-label', 'Account'), picker);
}

const tabs: Readonly<Record<TabId, AdminTab>> = {
  numbers: {
    title: 'Admin',
    reports: [numbersReport, insightsReport],
    at: () => numbersReport.reply?.at,
    // Only the first report decides whether the tab can be drawn. The insights are passed on as a
    // report, not as an answer, so the numbers can appear while those are still loading or have
    // failed.
    draw: () => shownReport(numbersReport, (numbers) => renderNumbers(numbers, insightsReport)),
  },
  people: {
    title: 'Power users',
    reports: [accountsReport],
    draw: () => shownReport(accountsReport, (accounts) => renderPowerUsers(accounts, openAccountEvents)),
  },
  events: {
    title: 'Events',
    reports: [eventsReport, accountsReport],
    // A function, so that the account is read at the time of asking. The empty choice is sent as
    // null, which stands for all accounts.
    body: () => ({ p_email: shown.eventsOf || null, p_limit: 300 }),
    at: () => eventsReport.reply?.at,
    draw: () => [renderEventPicker(), shownReport(eventsReport, renderEvents)],
  },
  announce: { title: 'Announcements', reports: [], draw: renderAnnouncements },
};

/**
 * Leads to a section of the numbers from any tab. The first drawing makes the page ask for the
 * numbers if they are missing, which sets the `answered` promise awaited next. The second puts the
 * sections into the document, since the element has to exist before it can be scrolled to. If the
 * numbers are already there, the wait is over at once.
 */
async function openSection(id: string): Promise<void> {
  shown.tab = 'numbers';
  drawNow();
  await numbersReport.answered;
  drawNow();
  glideTo(document.getElementById(id));
}

function sideNavigation(): HTMLElement {
  const tabButton = (id: TabId) => {
    const open = () => {
      shown.tab = id;
    };
    const isShown = id === shown.tab;
    const button = makeButton(isShown ? 'on' : '', open, tabs[id].title);
    if (isShown) button.ariaCurrent = 'page';
    return button;
  };
  // The first group jumps to sections within the numbers, and the second switches to the other
  // tabs. That is why the numbers have no tab button of their own.
  return buildElement(
    'nav',
    { class: 'adm-side', 'aria-label': 'Sections' },
    makeDiv(
      '',
      numbersSections.map(({ id, title }) => makeButton('', () => void openSection(id), title)),
    ),
    makeDiv('', (['people', 'events', 'announce'] as const).map(tabButton)),
  );
}

function topBar({ reports, body, at }: AdminTab, sync: AccountSync, email: Child): HTMLElement {
  // Just the first report gets the tab's body. On the events tab, `eventsReport` is asked with the
  // account and the limit, while `accountsReport` gets undefined and so falls back to an empty
  // body.
  const bodyOf = (report: Report<unknown>) => (report === reports[0] ? body?.() : undefined);
  // Runs at every drawing, yet asks only for what has no answer, no error and no request under
  // way. A failed report is thus not asked for again by redrawing, but by Refresh.
  for (const report of reports) report.need(sync, bodyOf(report));
  const refresh = () => {
    // Unlike `need`, `load` asks even when an answer is known, and that answer stays visible until
    // the new one arrives.
    for (const report of reports) report.load(sync, bodyOf(report));
  };
  const isLoading = reports.some((report) => report.isLoading);
  const refreshButton = makeButton('mini-btn', refresh, isLoading ? 'Loading…' : 'Refresh');
  // One report still loading is enough to block the button for the whole tab.
  refreshButton.disabled = isLoading;
  const madeAt = at?.();
  const clock = { hour: 'numeric', minute: '2-digit', timeZone: currentTimeZone() } as const;
  return makeDiv(
    'adm-top wrap-row',
    makeSpan('adm-tag', 'Admin'),
    makeSpan('adm-tag', isDevBuild() ? 'Dev' : 'Live'),
    makeSpan('adm-updated', madeAt && `Updated ${new Date(madeAt).toLocaleTimeString('en-US', clock)}`),
    reports.length > 0 && refreshButton,
    makeSpan('adm-about', email),
  );
}

/** How the service does, for those who run it. The backend answers nobody else. */
export function renderAdminPage({ sync }: PageContext): HTMLElement {
  // The stored address steps in while `sync` has no current one.
  const email = sync?.email ?? sync?.storedEmail;
  // Returning here keeps `topBar` from running, so no admin procedure is called for anyone else.
  if (!sync || !isAdminEmail(email)) {
    return makeDiv(
      'view',
      buildElement('h1', { class: 'page-title' }, 'Admin'),
      makeDiv('empty', 'Sign in with an admin account to see this page.'),
    );
  }
  const tab = tabs[shown.tab];
  // Arguments are evaluated in order, so `topBar` asks for the reports before `tab.draw` reads
  // them, as `need` requires.
  return makeDiv(
    'view adm-page',
    topBar(tab, sync, email),
    sideNavigation(),
    makeDiv('adm-main', buildElement('h1', { class: 'page-title' }, tab.title), tab.draw({ sync })),
  );
}
