/*
 * Builds the group that links lists of the plan to Google Tasks. The body shows the linked lists
 * first, then a menu of the others. Choosing from the menu only stores an id in the signal
 * `picked`, which brings up the link control for that list; the linking itself is left to that
 * control. Once a list is linked, it leaves the menu and moves to the upper part.
 */
import './google-tasks.css';
import { googleAccountChip, gtasksLinkControl } from '#boards/google/link-control.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { Signal } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { boardTitleOf, listBoards } from '#plan/lists/board-reads.ts';
import { cardBlurb, looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { SettingsContext, SettingsGroup } from '#settings/settings-groups.ts';

/** The id of the list that the person has picked, but not linked yet. */
const picked = new Signal<string | undefined>(undefined);

/**
 * The card shows the account once at its top, so the control for a single list is drawn with
 * `account: false`.
 */
function linkedList({ store }: SettingsContext, id: string): HTMLElement {
  return looseOnCard(
    buildElement('h3', { class: 'gts-list' }, boardTitleOf(store.data, id)),
    gtasksLinkControl(store, 'list', id, { account: false }),
  );
}

/** The menu of lists that aren't linked yet, and the control that links the picked one. */
function linkAnother(context: SettingsContext, linked: ReadonlySet<string>): HTMLElement | undefined {
  const { store } = context;
  // Other kinds of boards can't be linked here, and a list that is linked already has its own
  // control above.
  const candidates = listBoards(store.data).filter(({ id, kind }) => kind === 'list' && !linked.has(id));
  if (!candidates.length) return undefined;
  const pick = (id: string | undefined) => {
    picked.value = id;
  };
  // The pick outlives a drawing, so it is checked against the candidates. If the list has been
  // linked or deleted since, `current` is undefined, and the menu goes back to its first entry
  // without a control below.
  const current = candidates.find(({ id }) => id === picked.value)?.id;
  const choices = [
    { id: '', label: 'Link a list…' },
    ...candidates.map(({ id, name }) => ({ id, label: name })),
  ];
  const select = selectControl('Link a list', current ?? '', choices, (id) => pick(id || undefined));
  // A short menu would turn into buttons, and its first entry is no real choice.
  select.dataset.keepSelect = '';
  // Closing drops the pick and links nothing. The button is shown only next to a picked list.
  const close = makeButton('mini-btn', () => pick(undefined), 'Close');
  return looseOnCard(
    makeDiv('gs-actions', select, current && close),
    current && makeDiv('gts-picked', gtasksLinkControl(store, 'list', current, { account: false })),
  );
}

/** The lists that are synced with Google Tasks. */
export const googleTasksGroup: SettingsGroup = {
  id: 'gtasks',
  section: 'connections',
  label: 'Google Tasks',
  isOffered: () => googleClient().isConfigured(),
  summary({ store }) {
    const count = store.linkedGtaskBoards().length;
    return count ? plural(count, 'list') : 'Not linked';
  },
  body(context) {
    const { store } = context;
    const linked = store.linkedGtaskBoards().map(({ id }) => id);
    const another = linkAnother(context, new Set(linked));
    // If `another` is undefined while nothing is linked, the plan has no list at all, and the text
    // asks for one. If at least one list is linked, neither text is shown.
    const nothingYet = another
      ? 'No list is linked to Google Tasks yet. Pick one below to keep it in step with a Google Tasks list.'
      : 'Nothing to link yet. Make a list, then come back here to point it at a Google Tasks list.';
    return settingsCard(
      store.data.calendar.connectedAs && looseOnCard(googleAccountChip(store)),
      linked.length === 0 && cardBlurb(nothingYet),
      linked.map((id) => linkedList(context, id)),
      another,
    );
  },
};
