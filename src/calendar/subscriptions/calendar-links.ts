import './calendar-links.css';
import type { AccountSync } from '#cloud/engines.ts';
import { hasFeedLinks } from '#cloud/feed-links.ts';
import { refreshIcsSources, testIcsAddress } from '#cloud/ics-sources.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { Signal } from '#foundation/signals.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { effect } from '#foundation/ui/parts.ts';
import { actionToast, showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { calendarName, icsSources } from '#plan/calendar/calendar-sources.ts';
import {
  feedScopes,
  icsHostOf,
  icsProviderName,
  isCalendarAddress,
} from '#plan/calendar/subscribed-calendars.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderFeedLinkRow } from './feed-link-row.ts';

/** The text in the fields for a new calendar. It is kept while the page is open. */
const typed = { name: '', url: '' };
/** Whether the address of a new calendar is being checked. */
const icsAddBusy = new Signal(false);

const heading = (text: string) => buildElement('h3', { class: 'cal-links-head' }, text);

function subscriptionRow(store: PlanStore, source: CalendarSource): HTMLElement {
  const { id, ics = '', icsError } = source;
  const name = calendarName(source);
  const remove = () => {
    const removed = store.removeIcsSource(id);
    if (!removed) return;
    actionToast(`${name} removed`, 'Undo', () => store.restoreIcsSource(removed));
  };
  const row = connectionRow({
    name,
    state: icsError ? 'error' : 'ok',
    hint: icsError || icsHostOf(ics),
    address: ics,
    actions: makeButton('mini-btn', remove, 'Delete'),
  });
  row.dataset.record = `calendar:${id}`;
  return row;
}

/** The fields for a new calendar that are on the page. They may be drawn again while its address is being checked. */
let fields: Readonly<Record<keyof typeof typed, HTMLInputElement>> | undefined;

function clearField(key: keyof typeof typed): void {
  typed[key] = '';
  if (fields) fields[key].value = '';
}

async function subscribe(store: PlanStore): Promise<void> {
  const address = typed.url.trim();
  if (!isCalendarAddress(address)) {
    showPlainToast('Paste the calendar’s address');
    return;
  }
  if (icsSources(store.data).some(({ ics }) => ics === address)) {
    showPlainToast('Already added');
    return;
  }
  icsAddBusy.value = true;
  const error = await testIcsAddress(address);
  icsAddBusy.value = false;
  if (error) {
    showPlainToast(error, 5_000);
    return;
  }
  const source = store.addIcsSource(typed.name.trim() || icsProviderName(address), address);
  clearField('name');
  // The person may already have typed the next address.
  if (typed.url.trim() === address) clearField('url');
  showLightToast(`${source.name} added`);
  await refreshIcsSources(store, source.id);
}

function addForm(store: PlanStore): HTMLElement {
  const fieldFor = (key: keyof typeof typed, label: string) => {
    const field = textInput(label, typed[key]);
    field.ariaLabel = label;
    field.addEventListener('input', () => {
      typed[key] = field.value;
    });
    return field;
  };
  const name = fieldFor('name', 'Name');
  const url = fieldFor('url', 'Calendar address (https:// or webcal://)');
  fields = { name, url };
  url.type = 'url';
  const button = addButton(url, () => subscribe(store), '');
  effect(button, () => {
    button.disabled = icsAddBusy.value;
    button.textContent = icsAddBusy.value ? 'Checking…' : 'Add';
  });
  return makeDiv('cal-links-add', name, url, button);
}

/**
 * Which of the two lists to show. Existing entries are always shown, so that they can be removed even if new ones can't
 * be added.
 */
function offered(plan: PlanDocument) {
  return {
    subscriptions: hasServerPart('ics') || icsSources(plan).length > 0,
    links: hasFeedLinks() || Object.keys(plan.settings.calendarFeeds ?? {}).length > 0,
  };
}

/** Whether this section has any content. */
export function hasCalendarLinks(plan: PlanDocument): boolean {
  return Object.values(offered(plan)).some(Boolean);
}

/**
 * The calendars that the person has subscribed to, and the private links by which others can see their tasks in a
 * calendar.
 */
export function renderCalendarLinksSection(store: PlanStore, sync: AccountSync | undefined): HTMLElement {
  const { subscriptions, links } = offered(store.data);
  return makeDiv(
    'cal-links',
    subscriptions && [
      heading('Subscribe to a calendar'),
      icsSources(store.data).map((source) => subscriptionRow(store, source)),
      hasServerPart('ics') && addForm(store),
    ],
    links && [
      heading('Your Orvane calendar links'),
      sync?.configured
        ? feedScopes(store.data).map((scope) => renderFeedLinkRow(store, sync, scope))
        : connectionRow({ name: 'Sign in to get a link', state: 'off', actions: null }),
    ],
  );
}
