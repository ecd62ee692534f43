import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { type CleanupList, listsByCleanup } from '#plan/planning/clean-up.ts';
import { quietButton } from '#planning/decisions/decision-chips.ts';
import { decisionRow } from '#planning/decisions/decision-row.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * The ids of the lists as they were ordered when they were opened, or undefined while they are closed. So a list that is
 * put into Someday stays under the pointer, instead of the next one.
 */
const shownOrder = new Signal<readonly string[] | undefined>(undefined);

const states = [
  { id: 'active', label: 'Active' },
  { id: 'someday', label: 'Someday' },
] as const;

function listRow(store: PlanStore, { id, name, count, someday }: CleanupList): HTMLElement {
  const state = selectControl(name, someday ? 'someday' : 'active', states, (picked) => {
    store.setListSomeday(id, picked === 'someday');
  });
  return buildElement(
    'li',
    null,
    decisionRow(
      `list:${id}`,
      name,
      someday ? 'Not in Clean up tasks' : plural(count, 'loose end'),
      // The Inbox can't be put into Someday.
      !recordById(store.data.lists, id)?.isInbox && state,
    ),
  );
}

/** The lists, each with the number of its tasks that need a decision, and the choice to put it into Someday. */
export function renderCleanupLists(store: PlanStore): HTMLElement {
  const order = shownOrder.value;
  const flip = quietButton(`${order ? 'Hide' : 'Show'} lists`, () => {
    shownOrder.value = order ? undefined : listsByCleanup(store.data).map(({ id }) => id);
  });
  flip.ariaExpanded = String(order !== undefined);
  return makeDiv(
    'clean-up-lists',
    flip,
    order &&
      buildElement(
        'ul',
        null,
        listsByCleanup(store.data)
          .sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
          .map((list) => listRow(store, list)),
      ),
  );
}
