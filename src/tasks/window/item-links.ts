import { editableLinkChips, type LinkChip, type LinkChoices } from '#foundation/ui/link-chips.ts';
import type { PillarChips } from '#tasks/pillar-chips.ts';

/** The links of a task or habit, and the functions that change them. */
export interface ItemLinksEditor {
  title: string;
  pillars: PillarChips;
  /** The links other than pillars. The key of each is "<kind>:<id>". */
  chips: LinkChip[];
  /** The choices for further links other than pillars, with the same kind of keys. */
  kinds: readonly LinkChoices[];
  /** Adds or removes a link that is not a pillar. */
  link: (kind: string, id: string, on: boolean) => void;
}

/** All links of a task or habit, with the pillars first, and a button that adds more. */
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
