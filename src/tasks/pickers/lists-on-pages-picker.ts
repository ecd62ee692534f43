import './lists-on-pages-picker.css';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { type Child, makeButton, makeDiv, makeGroup } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ViewPlacement } from '#plan/document/settings-types.ts';
import { groupedListOptions } from '#plan/lists/grouped-lists.ts';
import { isListSecluded, listPlacement, notebookPlacement } from '#plan/lists/lists-on-pages.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { listGlyphMark } from './list-picker.ts';

type Mode = ViewPlacement['mode'];

const modes: readonly { id: Mode; label: string }[] = [
  { id: 'all', label: 'All' },
  { id: 'pick', label: 'Pick' },
  { id: 'out', label: 'Leave out' },
];

/** A group of items that can be chosen for a place. If they are in a folder, the heading is its name. */
interface PlaceItems {
  heading?: string | undefined;
  items: readonly { id: string; label: string; mark: Child }[];
}

function placePick(
  name: string,
  placementNow: () => ViewPlacement,
  groups: readonly PlaceItems[],
  save: (placement: ViewPlacement) => void,
  offered: readonly Mode[] = modes.map(({ id }) => id),
): HTMLElement {
  const { mode, ids } = placementNow();
  const choices = modes.filter(({ id }) => offered.includes(id));
  const select = selectControl(name, mode, choices, (picked) => save({ ...placementNow(), mode: picked }));

  const item = ({ id, label, mark }: PlaceItems['items'][number]) => {
    const isOn = ids.includes(id);
    const className = ['mini-btn place-item', isOn && 'on', isOn && mode === 'out' && 'is-out'];
    const flip = () => {
      const others = placementNow().ids.filter((other) => other !== id);
      save({ mode, ids: isOn ? others : [...others, id] });
    };
    const button = makeButton(className.filter(Boolean).join(' '), flip, mark, label);
    button.ariaPressed = String(isOn);
    return button;
  };
  return makeDiv(
    'place-pick',
    select,
    mode !== 'all' &&
      makeDiv(
        'place-groups',
        groups.map(({ heading, items }) =>
          makeDiv(
            '',
            heading && makeDiv('place-folder', heading),
            makeGroup('place-items', heading || name, items.map(item)),
          ),
        ),
      ),
  );
}

/** The setting for which lists show on pages other than their own. `offered` are the possible modes. */
export function renderListsPick(
  data: PlanDocument,
  placementNow: () => ViewPlacement,
  save: (placement: ViewPlacement) => void,
  offered?: readonly Mode[],
): HTMLElement {
  const groups = groupedListOptions(data).map(({ folder, lists }) => ({
    heading: folder,
    items: lists
      .filter(({ id }) => !isListSecluded(data, id))
      .map((list) => ({ id: list.id, label: list.label, mark: listGlyphMark(data, list) })),
  }));
  const shown = groups.filter(({ items }) => items.length > 0);
  return placePick('Lists', placementNow, shown, save, offered);
}

/** The setting for which lists a place shows. Examples for places are the page "today" and the view "view:<id>". */
export function renderPlaceListsPick(store: PlanStore, place: string): HTMLElement {
  const placementNow = () => listPlacement(store.data, place);
  return renderListsPick(store.data, placementNow, (placement) => store.setPlaceLists(place, placement));
}

/** The setting for which notebooks a place shows. */
export function renderPlaceNotebooksPick(store: PlanStore, place: string): HTMLElement {
  const { data } = store;
  const items = sortedBy(store.data.notepads, ({ order }) => order, compareKeys)
    .filter(({ secluded }) => !secluded)
    .map(({ id, name, glyph }) => ({ id, label: name, mark: renderGlyph(glyph || '📓', undefined, 14) }));
  const placementNow = () => notebookPlacement(data, place);
  return placePick('Notebooks', placementNow, [{ items }], (placement) =>
    store.setPlaceNotebooks(place, placement),
  );
}
