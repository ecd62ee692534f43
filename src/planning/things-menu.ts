import { openRowMenu } from '#foundation/ui/row-menu.ts';

/** The most items in the menu. Nobody looks through more. */
const mostItems = 200;

/** Opens a menu that lists the items behind a single small mark, such as a dot for several tasks. */
export function openThingsMenu(
  anchor: HTMLElement,
  head: string,
  things: readonly { readonly id: string; readonly title: string }[],
  open: (id: string) => void,
): void {
  const more = things.length - mostItems;
  openRowMenu({
    anchor,
    head,
    items: things.slice(0, mostItems).map(({ id, title }) => ({ label: title, run: () => open(id) })),
    foot: more > 0 && `and ${more} more`,
  });
}
