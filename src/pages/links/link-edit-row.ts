import { huePicker } from '#foundation/ui/colours.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { type PageLink, withLinkMoved } from '#plan/pages/page-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes the links of a block as they are stored now. */
export type LinksWriter = (change: (links: PageLink[]) => PageLink[]) => void;

/** The controls for editing a link, below its tile. Each change is saved at once. */
export function renderLinkEditRow(
  store: PlanStore,
  link: PageLink,
  write: LinksWriter,
  close: () => void,
): HTMLElement {
  const change = (changes: Partial<PageLink>) =>
    write((links) => links.map((each) => (each.id === link.id ? { ...each, ...changes } : each)));
  const name = textInput('Its own name (optional)', link.label ?? '');
  name.ariaLabel = 'Name of the link';
  name.addEventListener('change', () => change({ label: name.value.trim() || null }));
  name.addEventListener('keydown', (event) => event.stopPropagation());

  const move = (steps: 1 | -1, mark: string, label: string) => {
    const run = () => write((links) => withLinkMoved(links, link.id, steps));
    const button = makeButton('icon-btn', () => keepUnderPointer(button, run), mark);
    button.title = button.ariaLabel = label;
    return button;
  };
  const remove = () => {
    close();
    changeWithUndo(store, 'Removed the link', () =>
      write((links) => links.filter(({ id }) => id !== link.id)),
    );
  };
  const row = makeDiv(
    'launch-panel',
    name,
    huePicker({
      value: link.hue,
      inherit: 'Its own color, or none',
      onPick: (hue) => change({ hue }),
    }),
    makeDiv(
      'launch-acts',
      move(-1, '←', 'Move earlier'),
      move(1, '→', 'Move later'),
      makeButton('mini-btn', remove, 'Remove'),
      makeButton('mini-btn is-main', close, 'Save'),
    ),
  );
  takeEscape(row, () => {
    close();
    return true;
  });
  return row;
}
