import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { moveFocus } from '#foundation/ui/focus.ts';
import type { CreateKind, NewItemOptions } from '#shell/openers.ts';
import { ALL_KINDS, createKindLabels } from './create-kinds.ts';

/** The kinds that a sheet offers. The ones that it was opened for come first. */
function offeredKinds(
  { kind, order = [kind], openLinks }: NewItemOptions,
  current: CreateKind,
): { first: CreateKind[]; others: CreateKind[] } {
  const first = order.includes(current) ? [...order] : [current, ...order];
  const others = ALL_KINDS.filter((each) => !first.includes(each) && (each !== 'link' || openLinks));
  return { first, others };
}

/** Opens the menu for choosing the kind of item. */
export function openKindMenu(
  anchor: HTMLElement,
  options: NewItemOptions,
  current: CreateKind,
  onPick: (kind: CreateKind) => void,
): void {
  openFieldPopover(
    anchor,
    (close) => {
      const { first, others } = offeredKinds(options, current);
      const entry = (kind: CreateKind) =>
        buildElement(
          'button',
          {
            class: kind === current ? 'option row-menu-item on' : 'option row-menu-item',
            type: 'button',
            role: 'menuitemradio',
            'aria-checked': String(kind === current),
            // The popover focuses this element.
            autofocus: kind === current && 'autofocus',
            onClick: () => {
              close();
              onPick(kind);
            },
          },
          createKindLabels[kind],
        );
      const entries = [...first, ...others].map(entry);
      const separator = buildElement('hr', { class: 'newitem-kind-line' });
      const menu = makeDiv(
        'newitem-kinds',
        entries.slice(0, first.length),
        others.length > 0 && separator,
        entries.slice(first.length),
      );
      menu.role = 'menu';
      menu.addEventListener('keydown', (event) => {
        moveFocus(entries, event);
      });
      return menu;
    },
    'Type',
    'left',
  );
}
