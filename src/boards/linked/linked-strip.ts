import './linked-strip.css';
import type { LinkedLook } from '#boards/list-look.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { scrollBehavior } from '#foundation/ui/reduced-motion.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** An item that a list or notebook is linked to. */
export interface LinkedItem {
  kind: 'list' | 'goal' | 'pillar' | 'calendar' | 'notebook' | 'event' | 'note';
  id: string;
  title: string;
  /** A second line with details. */
  sub?: string;
  colour?: string | undefined;
  /** Opens the item, given the element that was pressed. Absent if there is no screen for the item. */
  open?: ((element: HTMLElement) => void) | undefined;
}

/** The content of a strip, and the function that adds links. */
export interface LinkedStrip {
  /** The id of the list or notebook that the strip belongs to. */
  ownerId: string;
  look: LinkedLook;
  items: readonly LinkedItem[];
  /** The number of further events that are not shown. */
  moreEvents?: number;
  title: string;
  onLink: () => void;
}

const kindLabels: Readonly<Record<LinkedItem['kind'], string>> = {
  list: 'List',
  goal: 'Goal',
  pillar: 'Pillar',
  calendar: 'Calendar',
  notebook: 'Notebook',
  event: 'Event',
  note: 'Note',
};
const kindOrder = Object.keys(kindLabels);

const keyOf = ({ kind, id }: LinkedItem) => `${kind}:${id}`;

/** Sorts items in the order that the person has chosen. Newer items follow, sorted by kind. */
function inOrder({ data }: PlanStore, { ownerId, items }: LinkedStrip): LinkedItem[] {
  const arranged = data.settings.linkedOrder?.[ownerId] ?? [];
  const place = (item: LinkedItem) => {
    const at = arranged.indexOf(keyOf(item));
    return at < 0 ? arranged.length + kindOrder.indexOf(item.kind) : at;
  };
  return [...items].sort((a, b) => place(a) - place(b));
}

function itemButton({ kind, title, sub, colour, open }: LinkedItem, isCard: boolean): HTMLButtonElement {
  const dot = buildElement('span', {
    class: colour ? 'linked-dot is-coloured' : 'linked-dot',
    style: { '--dot': colour },
  });
  const label = makeSpan('linked-kind', (!isCard || colour) && dot, kindLabels[kind]);
  const button = makeButton(
    'linked-item',
    () => open?.(button),
    label,
    makeSpan('linked-title one-line', title),
    isCard && sub && makeSpan('linked-sub one-line', sub),
  );
  button.title = sub ? `${title} — ${sub}` : title;
  if (!open) button.ariaDisabled = 'true';
  return button;
}

/** A row that scrolls sideways if it is too long, with an arrow at each end. */
function scrollingRow(items: readonly HTMLElement[]): HTMLElement {
  const row = makeDiv('linked-row', items);
  const arrow = (side: 'left' | 'right', face: string) => {
    const scroll = () =>
      row.scrollBy({ left: row.clientWidth * (side === 'left' ? -0.8 : 0.8), behavior: scrollBehavior() });
    const button = makeButton(`linked-arrow is-${side}`, scroll, face);
    button.ariaLabel = `Scroll ${side}`;
    return button;
  };
  const rail = makeDiv('linked-rail', arrow('left', '‹'), row, arrow('right', '›'));
  const mark = () => {
    const { scrollWidth, clientWidth, scrollLeft } = row;
    rail.classList.toggle('is-overflowing', scrollWidth > clientWidth + 2);
    rail.classList.toggle('is-at-start', scrollLeft <= 2);
    rail.classList.toggle('is-at-end', scrollLeft + clientWidth >= scrollWidth - 2);
  };
  row.addEventListener('scroll', mark, { passive: true });
  // This also runs once for the initial size.
  new ResizeObserver(mark).observe(row);
  return rail;
}

/** The items that a list or notebook is linked to, in the person's order. */
export function renderLinkedStrip(store: PlanStore, strip: LinkedStrip): HTMLElement {
  const { ownerId, look, moreEvents = 0, title, onLink } = strip;
  const isCard = look === 'large';
  const items = inOrder(store, strip);
  const keys = items.map(keyOf);
  const buttons = items.map((item) => {
    const button = itemButton(item, isCard);
    bindGroupOrderDrag(button, button, `linked:${ownerId}`, keyOf(item), keys, (order) =>
      store.batch('Moved a link', () =>
        store.updateSettings({ linkedOrder: { ...store.data.settings.linkedOrder, [ownerId]: order } }),
      ),
    );
    return button;
  });
  const add = makeButton('linked-add', onLink, '+ Link');
  add.title = title;
  const more = moreEvents > 0 ? [makeSpan('linked-more', `and ${plural(moreEvents, 'more event')}`)] : [];
  const row = buttons.length > 0 && scrollingRow([...buttons, ...more]);
  return makeDiv(
    isCard ? 'linked is-cards' : 'linked',
    makeSpan('linked-name', 'Linked'),
    isCard ? [add, row] : [row, add],
  );
}
