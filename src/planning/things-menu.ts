import { openRowMenu } from '#foundation/ui/row-menu.ts';

/** More than this nobody looks through in a menu. */
const mostItems = 200;

/** Lists the things that something small on a page stands for, to open one of them. */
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
