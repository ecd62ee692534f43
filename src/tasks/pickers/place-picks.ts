import './place-picks.css';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import type { ViewPlacement } from '#plan/document/settings-types.ts';
import { groupedListOptions } from '#plan/lists/grouped-lists.ts';
import { isListSecluded, listPlacement, notebookPlacement } from '#plan/lists/placement.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { listGlyphMark } from './list-picker.ts';

const modes: readonly { id: ViewPlacement['mode']; label: string }[] = [
  { id: 'all', label: 'All' },
  { id: 'pick', label: 'Pick' },
  { id: 'out', label: 'Leave out' },
];

/** What can feed a place; groups with a heading are those of a folder. */
interface PlaceItems {
  heading?: string | undefined;
  items: readonly { id: string; label: string; mark: Child }[];
}

function placePick(
  name: string,
  { mode, ids }: ViewPlacement,
  groups: readonly PlaceItems[],
  save: (placement: ViewPlacement) => void,
): HTMLElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input', 'aria-label': name },
    modes.map(({ id, label }) => buildElement('option', { value: id }, label)),
  );
  select.value = mode;
  select.addEventListener('change', () => {
    const picked = modes.find(({ id }) => id === select.value);
    if (picked) save({ mode: picked.id, ids });
  });

  const item = ({ id, label, mark }: PlaceItems['items'][number]) => {
    const isOn = ids.includes(id);
    const className = ['mini-btn place-item', isOn && 'on', isOn && mode === 'out' && 'is-out'];
    const flip = () => save({ mode, ids: isOn ? ids.filter((other) => other !== id) : [...ids, id] });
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
          makeDiv('', heading && makeDiv('place-folder', heading), makeDiv('place-items', items.map(item))),
        ),
      ),
  );
}

/** Chooses which lists feed a place, such as the page "today" or the view "view:<id>". */
export function renderPlaceListsPick(store: PlanStore, place: string, redraw: () => void): HTMLElement {
  const { data } = store;
  const groups = groupedListOptions(data).map(({ folder, lists }) => ({
    heading: folder,
    items: lists
      .filter(({ id }) => !isListSecluded(data, id))
      .map((list) => ({ id: list.id, label: list.label, mark: listGlyphMark(data, list) })),
  }));
  const shown = groups.filter(({ items }) => items.length > 0);
  return placePick('Lists', listPlacement(data, place), shown, (placement) => {
    store.setPlaceLists(place, placement);
    redraw();
  });
}

/** Chooses which notebooks feed a place. */
export function renderPlaceNotebooksPick(store: PlanStore, place: string, redraw: () => void): HTMLElement {
  const { data } = store;
  const items = sortedBy(store.notepads, ({ order }) => order, compareKeys)
    .filter(({ secluded }) => !secluded)
    .map(({ id, name, glyph }) => ({ id, label: name, mark: renderGlyph(glyph || '📓', undefined, 14) }));
  return placePick('Notebooks', notebookPlacement(data, place), [{ items }], (placement) => {
    store.setPlaceNotebooks(place, placement);
    redraw();
  });
}
