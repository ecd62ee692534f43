import './calendar-links.css';
import type { AccountSync } from '#cloud/engines.ts';
import { refreshIcsSources, testIcsAddress } from '#cloud/ics-sources.ts';
import { Remembered } from '#foundation/reads.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { actionToast, showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { calendarName, icsSources } from '#plan/calendar/calendar-sources.ts';
import {
  feedScopes,
  icsHostOf,
  icsProviderName,
  isCalendarAddress,
} from '#plan/calendar/subscribed-calendars.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderFeedLinkRow } from './feed-link-row.ts';

const nothingTyped = { name: '', url: '' };

/** What stands in the fields for a new calendar, and whether its address is being tried. */
const icsAddDraft = new Remembered(nothingTyped);
const icsAddBusy = new Remembered(false);

const heading = (text: string) => buildElement('h3', { class: 'cal-links-head' }, text);

function subscriptionRow(store: PlanStore, source: CalendarSource): HTMLElement {
  const { id, ics = '', icsError } = source;
  const name = calendarName(source);
  const remove = () => {
    const removed = store.removeIcsSource(id);
    if (!removed) return;
    actionToast(`${name} removed`, 'Undo', () => {
      store.restoreIcsSource(removed);
    });
  };
  return connectionRow({
    name,
    state: icsError ? 'error' : 'ok',
    hint: icsError || icsHostOf(ics),
    address: ics,
    actions: makeButton('mini-btn', remove, 'Delete'),
  });
}

async function subscribe(store: PlanStore, field: HTMLInputElement): Promise<void> {
  if (icsAddBusy.value) return;
  const { name, url } = icsAddDraft.value;
  const address = url.trim();
  if (!isCalendarAddress(address)) {
    showPlainToast('Paste the calendar’s address');
    field.focus();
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
  const source = store.addIcsSource(name.trim() || icsProviderName(address), address);
  icsAddDraft.value = nothingTyped;
  showLightToast(`${source.name} added`);
  await refreshIcsSources(store, source.id);
}

function addForm(store: PlanStore): HTMLElement {
  const fieldFor = (key: keyof typeof nothingTyped, label: string) => {
    const field = textInput(label, icsAddDraft.value[key]);
    field.ariaLabel = label;
    field.addEventListener('input', () => {
      icsAddDraft.value = { ...icsAddDraft.value, [key]: field.value };
    });
    return field;
  };
  const name = fieldFor('name', 'Name');
  const address = fieldFor('url', 'Calendar address (https:// or webcal://)');
  address.type = 'url';
  const add = () => void subscribe(store, address);
  address.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    add();
  });
  const isBusy = icsAddBusy.value;
  const button = makeButton('mini-btn', add, isBusy ? 'Checking…' : 'Add');
  button.disabled = isBusy;
  return makeDiv('cal-links-add', name, address, button);
}

/** The calendars that the person has subscribed to, and the private links at which others can read their tasks. */
export function renderCalendarLinksSection(store: PlanStore, sync: AccountSync | undefined): HTMLElement {
  return makeDiv(
    'cal-links',
    heading('Subscribe to a calendar'),
    icsSources(store.data).map((source) => subscriptionRow(store, source)),
    addForm(store),
    heading('Your Orvane calendar links'),
    sync?.configured
      ? feedScopes(store.data).map((scope) => renderFeedLinkRow(store, sync, scope))
      : connectionRow({ name: 'Sign in to get a link', state: 'off', actions: null }),
  );
}
