import './admin-page.css';
import { isAdminEmail } from '#cloud/account-access.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { isDevBuild } from '#foundation/build-settings.ts';
import { clockTextOfMoment } from '#foundation/dates.ts';
import { remembered } from '#foundation/reads.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { accountsReport, eventsReport, insightsReport, numbersReport, type Report } from './admin-reports.ts';
import { renderAnnouncements } from './announcements.ts';
import { renderEvents } from './events.ts';
import { renderNumbers } from './numbers.ts';
import { renderPowerUsers } from './power-users.ts';

/** What a tab is drawn from. */
interface TabContext {
  readonly sync: AccountSync;
}

type TabId = 'numbers' | 'people' | 'events' | 'announce';

interface AdminTab {
  readonly label: string;
  /** What it shows, of which the first tells when it was made; asked for when the tab is opened. */
  readonly reports: readonly Report<unknown>[];
  readonly body?: () => object;
  draw(context: TabContext): Child;
}

const shown = remembered({
  tab: 'numbers' as TabId,
  /** The account whose events are shown; empty for all. */
  eventsOf: '',
});

function shownReport<Reply>(report: Report<Reply>, draw: (reply: Reply) => HTMLElement): Child {
  if (report.error) return buildElement('p', { class: 'adm-about', role: 'alert' }, report.error);
  return report.reply ? draw(report.reply) : makeDiv('adm-about', 'Loading…');
}

function showEventsOf(email: string): void {
  shown.eventsOf = email;
  eventsReport.forget();
  shown.tab = 'events';
}

function accountPicker(): HTMLElement {
  const { eventsOf } = shown;
  const emails = new Set([...(accountsReport.reply ?? []).map(({ email }) => email).sort(), eventsOf]);
  emails.delete('');
  const choices = [{ id: '', label: 'All accounts' }, ...[...emails].map((id) => ({ id, label: id }))];
  const picker = selectControl('Account', eventsOf, choices, showEventsOf);
  picker.dataset.keepSelect = '';
  return makeDiv('adm-account', picker);
}

const tabs = {
  numbers: {
    label: 'Numbers',
    reports: [numbersReport, insightsReport],
    draw: () => shownReport(numbersReport, (numbers) => renderNumbers(numbers, insightsReport)),
  },
  people: {
    label: 'Power users',
    reports: [accountsReport],
    draw: () => shownReport(accountsReport, (accounts) => renderPowerUsers(accounts, showEventsOf)),
  },
  events: {
    label: 'Events',
    reports: [eventsReport, accountsReport],
    body: () => ({ p_email: shown.eventsOf || null, p_limit: 300 }),
    draw: () => [
      accountPicker(),
      shownReport(eventsReport, (events) => renderEvents(events, shown.eventsOf)),
    ],
  },
  announce: { label: 'Announcements', reports: [], draw: renderAnnouncements },
} satisfies Record<TabId, AdminTab>;

/** How the service does, for those who run it. The backend answers nobody else. */
export function renderAdminPage({ sync }: PageContext): HTMLElement {
  const email = sync?.email ?? sync?.storedEmail;
  if (!sync || !isAdminEmail(email)) {
    return makeDiv(
      'view',
      buildElement('h1', { class: 'page-title' }, 'Admin'),
      makeDiv('empty', 'Sign in with an admin account to see this page.'),
    );
  }
  const tab: AdminTab = tabs[shown.tab];
  const bodyOf = (report: Report<unknown>) => (report === tab.reports[0] ? tab.body?.() : undefined);
  for (const report of tab.reports) report.need(sync, bodyOf(report));
  const refresh = () => {
    for (const report of tab.reports) report.load(sync, bodyOf(report));
  };
  const isLoading = tab.reports.some((report) => report.isLoading);
  const refreshButton = makeButton('mini-btn', refresh, isLoading ? 'Loading…' : 'Refresh');
  refreshButton.disabled = isLoading;
  const { answeredAt } = tab.reports[0] ?? {};
  return makeDiv(
    'view adm-page',
    makeDiv(
      'adm-top',
      buildElement('h1', { class: 'page-title' }, 'Admin'),
      makeSpan('adm-copy', isDevBuild() ? 'Dev' : 'Live'),
      Object.entries(tabs).map(([id, { label }]) => {
        const button = makeButton(
          id === shown.tab ? 'mini-btn on' : 'mini-btn',
          () => {
            shown.tab = id as TabId;
          },
          label,
        );
        button.ariaPressed = String(id === shown.tab);
        return button;
      }),
      makeSpan('adm-updated', answeredAt && `Updated ${clockTextOfMoment(answeredAt)}`),
      tab.reports.length > 0 && refreshButton,
      makeSpan('adm-about', email),
    ),
    tab.draw({ sync }),
  );
}
