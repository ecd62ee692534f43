import './links.css';
import { type Child, makeButton, makeDiv, makeSpan } from './element.ts';
import { openLinkPicker } from './link-picker.ts';
import { removeButton } from './remove-button.ts';

/** A link that an item has. */
export interface LinkChip {
  key: string;
  label: string;
  /** The kind of the linked thing, as a word. */
  kind: string;
  /** If given, the label is a button that calls this. */
  open?: (() => void) | undefined;
}

/** Records of one kind that could still be linked. */
export interface LinkChoices {
  kind: string;
  options: readonly { key: string; label: string }[];
}

/** What `editableLinkChips` shows and offers. */
export interface LinkChipsEditor {
  /** Shown before the chips. */
  lead?: Child;
  chips: readonly LinkChip[];
  kinds: readonly LinkChoices[];
  title?: string;
  add: (key: string) => void;
  remove: (key: string) => void;
}

/** A chip for a linked record. If the link can be removed, it has a button for that. */
export function linkChip(
  { label, kind, open }: Omit<LinkChip, 'key'>,
  unlink?: () => void,
  verb = 'Unlink',
): HTMLElement {
  const cross =
    unlink && removeButton(`${verb} ${label}`, unlink, { className: 'pillar-chip-x', title: verb });
  return makeSpan(
    'pillar-chip',
    open ? makeButton('pillar-chip-name', open, label) : makeSpan('pillar-chip-name', label),
    makeSpan('pillar-chip-kind', kind),
    cross,
  );
}

/** The button for adding links. */
export function addLinkButton(title: string, open: () => void): HTMLButtonElement {
  const button = makeButton('text-btn is-adder', open, '+ Link');
  button.ariaLabel = title;
  return button;
}

/** The links of an item as chips, with buttons to remove them and to add more. */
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
