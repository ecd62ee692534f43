import type { ItemLink } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import type { Child } from '#foundation/ui/element.ts';
import { editableLinkChips, type LinkChip } from '#foundation/ui/link-chips.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { goalLinkChoices, noteLinkChoices } from '#tasks/pickers/link-choices.ts';
import { buildPillarChips, type PillarChipsOptions } from '#tasks/pillar-chips.ts';
import { type FieldsView, fieldRow } from './field-row.ts';

const longestLabel = 60;

/** The links of the new item, and the functions that change them. */
export interface LinkedToOptions {
  pillarsNow: () => readonly string[];
  setPillars: (ids: string[]) => void;
  inherited?: PillarChipsOptions['inherited'];
  /** Absent if the item can only be linked to pillars. */
  links?: {
    now: readonly ItemLink[];
    withNotes?: boolean;
    set: (link: ItemLink, on: boolean) => void;
  };
}

function linkLabel(plan: PlanDocument, { kind, id }: ItemLink): string {
  if (kind === 'goal') return recordById(plan.goals, id)?.title ?? 'A goal';
  const note = recordById(plan.notes, id);
  return note ? cutText(noteLabel(note, longestLabel), longestLabel) : 'A note';
}

/** The row with the links of the new item. */
export function linkedToRow(
  { item }: FieldsView,
  { pillarsNow, setPillars, inherited, links }: LinkedToOptions,
  ...more: Child[]
): HTMLElement {
  const { store, options } = item;
  const { data } = store;
  const pillars = buildPillarChips(store, {
    ids: pillarsNow(),
    idsNow: pillarsNow,
    inherited,
    onChange: (ids) => {
      setPillars(ids);
    },
  });
  const now = links?.now ?? [];
  const chips = now.map(
    (link): LinkChip => ({
      key: `${link.kind}:${link.id}`,
      label: linkLabel(data, link),
      kind: link.kind === 'goal' ? 'Goal' : 'Note',
    }),
  );
  const linkedIds = new Set(now.map(({ id }) => id));
  if (options.goalId) linkedIds.add(options.goalId);

  const set = (key: string, on: boolean) => {
    const at = key.indexOf(':');
    const [kind, id] = [key.slice(0, at), key.slice(at + 1)];
    if (kind === 'pillar') {
      pillars.add(id);
      return;
    }
    links?.set({ kind, id } as ItemLink, on);
  };
  const editor = editableLinkChips({
    lead: pillars.chips,
    chips,
    kinds: [
      { kind: 'Pillar', options: pillars.options },
      ...(links ? [goalLinkChoices(data, linkedIds)] : []),
      ...(links?.withNotes ? [noteLinkChoices(data, linkedIds)] : []),
    ],
    add: (key) => set(key, true),
    remove: (key) => set(key, false),
  });
  return fieldRow('Linked to', editor, ...more);
}
