import './links.css';
import { type Child, makeButton, makeDiv, makeSpan } from './element.ts';
import { openLinkPicker } from './link-picker.ts';

/** A link that something has. */
export interface LinkChip {
  key: string;
  label: string;
  /** What is linked, in a word. */
  kind: string;
  /** Makes the label a button. */
  open?: (() => void) | undefined;
}

/** What of one kind could still be linked. */
export interface LinkChoices {
  kind: string;
  options: readonly { key: string; label: string }[];
}

/** Chips that show links, take them off and add more. */
export interface LinkChipsEditor {
  /** Stands before the chips. */
  lead?: Child;
  chips: readonly LinkChip[];
  kinds: readonly LinkChoices[];
  title?: string;
  add: (key: string) => void;
  remove: (key: string) => void;
}

/** A chip for something linked, with a button that takes the link off when there is a way to. */
export function linkChip(
  { label, kind, open }: Omit<LinkChip, 'key'>,
  unlink?: () => void,
  verb = 'Unlink',
): HTMLElement {
  const cross = unlink && makeButton('pillar-chip-x', unlink, '×');
  if (cross) {
    cross.title = verb;
    cross.ariaLabel = `${verb} ${label}`;
  }
  return makeSpan(
    'pillar-chip',
    open ? makeButton('pillar-chip-name', open, label) : makeSpan('pillar-chip-name', label),
    makeSpan('pillar-chip-kind', kind),
    cross,
  );
}

/** The button that leads to more links. */
export function addLinkButton(title: string, open: () => void): HTMLButtonElement {
  const button = makeButton('link-add', open, '+ Link');
  button.ariaLabel = title;
  return button;
}

/** Draws the links of something, with the ways to change them. */
export function editableLinkChips(editor: LinkChipsEditor): HTMLElement {
  const { lead, chips, kinds, title = 'Link', add, remove } = editor;
  const options = kinds.flatMap(({ kind, options: ofKind }) =>
    ofKind.map(({ key, label }) => ({ id: key, label, sub: kind })),
  );
  const box = makeDiv(
    'link-chips',
    lead,
    chips.map((chip) => linkChip(chip, () => remove(chip.key))),
    options.length > 0 && addLinkButton(title, () => openLinkPicker(title, options, add)),
  );
  if (!box.hasChildNodes()) box.append(makeSpan('link-none', 'None'));
  return box;
}
