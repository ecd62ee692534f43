import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { noteOpened, unfold } from './unfolding.ts';

/** Builds a heading of the sidebar, with buttons that create something. */
export function sideHeading(title: string, ...buttons: Child[]): HTMLElement {
  return makeDiv('side-h', buildElement('h2', { class: 'side-h-title one-line' }, title), buttons);
}

/** Builds a button for a heading. */
export function headingButton(
  label: string,
  title: string,
  onClick: () => void,
  mark: Child = '+',
): HTMLButtonElement {
  const button = makeButton('side-add', onClick, mark);
  button.ariaLabel = label;
  button.title = title;
  return button;
}

/** Options for a section of the sidebar that can be folded. */
export interface FoldableSection {
  id: string;
  title: string;
  buttons?: Child;
  /** Shows the rows even if the section is folded, because something in them needs attention. */
  isWaiting?: boolean;
  /** Called only while the section is open. */
  rows: () => Child;
}

/** Builds a section, which is open or folded as the person has left it. */
export function foldableSection(
  { store }: ShellCore,
  { id, title, buttons, isWaiting, rows }: FoldableSection,
): HTMLElement {
  const foldedNow = () => store.data.settings.sidebarFolded ?? [];
  const isFolded = foldedNow().includes(id) && !isWaiting;
  const name = isFolded ? `Show ${title}` : `Fold ${title} away`;
  const fold = makeButton(
    'nav-fold',
    () => {
      if (isFolded) noteOpened(id);
      const others = foldedNow().filter((other) => other !== id);
      store.updateSettings({ sidebarFolded: isFolded ? others : [...others, id] });
    },
    '▾',
  );
  fold.title = name;
  fold.ariaLabel = name;
  fold.ariaExpanded = String(!isFolded);
  const heading = sideHeading(title, buttons);
  heading.prepend(fold);
  return buildElement(
    'section',
    { class: isFolded ? 'side-section is-folded' : 'side-section', 'aria-label': title },
    heading,
    !isFolded && unfold(makeDiv('side-body', rows()), id),
  );
}
