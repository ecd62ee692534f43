import { editableLinkChips, type LinkChip, type LinkChoices } from '#foundation/ui/link-chips.ts';
import type { PillarChips } from '#tasks/pillar-chips.ts';

/** What the links of a task or habit are edited with. */
export interface ItemLinksEditor {
  title: string;
  pillars: PillarChips;
  /** What it is linked to besides its pillars; the key of each is "<kind>:<id>". */
  chips: LinkChip[];
  /** What it can still be linked to besides pillars, keyed in the same way. */
  kinds: readonly LinkChoices[];
  /** Links it to something that is no pillar, or unlinks it. */
  link: (kind: string, id: string, on: boolean) => void;
}

/** Everything that a task or habit is linked to, its pillars first, and the way to link more. */
export function itemLinksField(editor: ItemLinksEditor): HTMLElement {
  const { title, pillars, chips, kinds, link } = editor;
  const change = (key: string, on: boolean) => {
    const at = key.indexOf(':');
    const [kind, id] = [key.slice(0, at), key.slice(at + 1)];
    if (kind === 'pillar') {
      pillars.add(id);
      return;
    }
    link(kind, id, on);
  };
  return editableLinkChips({
    title,
    lead: pillars.chips,
    chips,
    kinds: [{ kind: 'Pillar', options: pillars.options }, ...kinds],
    add: (key) => change(key, true),
    remove: (key) => change(key, false),
  });
}
