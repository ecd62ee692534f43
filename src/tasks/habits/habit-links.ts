import type { ItemLink } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { LinkChip, LinkChoices } from '#foundation/ui/link-chips.ts';
import { zoneHasHabit, zonesOf } from '#plan/calendar/zones.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitRoot } from '#plan/habits/habit-owners.ts';
import { goalsOfHabit, notesOfHabit, pillarIdsOf } from '#plan/links/record-links.ts';
import { listIdOfBoard, listLabel } from '#plan/lists/owned-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { goalLinkChoices, noteLinkChoices } from '#tasks/pickers/link-choices.ts';
import { buildPillarChips } from '#tasks/pillar-chips.ts';
import { itemLinksField } from '#tasks/window/item-links.ts';

const zoneKind = 'Dedicated zone';

/** The list of a habit: that of its goal or project, else its own. Empty for none. */
export function listIdOfHabit(plan: PlanDocument, habit: Habit): string {
  const { kind, id } = habitRoot(habit);
  const ofBoard = kind === 'goal' || kind === 'project' ? listIdOfBoard(plan, { kind, id }) : undefined;
  return ofBoard ?? habit.listId ?? '';
}

function linkedChips(plan: PlanDocument, habit: Habit): LinkChip[] {
  const goals = goalsOfHabit(habit).map((id) => ({
    key: `goal:${id}`,
    label: recordById(plan.goals, id)?.title || 'A goal',
    kind: 'Goal',
  }));
  const notes = notesOfHabit(habit).map((id) => {
    const note = recordById(plan.notes, id);
    return { key: `note:${id}`, label: note ? noteLabel(note) : 'A note', kind: 'Note' };
  });
  const zones = zonesOf(plan)
    .filter((zone) => zoneHasHabit(zone, habit))
    .map(({ id, name }) => ({ key: `zone:${id}`, label: name || zoneKind, kind: zoneKind }));
  return [...goals, ...notes, ...zones];
}

function zoneChoices(plan: PlanDocument, habit: Habit): LinkChoices {
  const zones = zonesOf(plan).filter((zone) => !zone.dns && !zoneHasHabit(zone, habit));
  return {
    kind: zoneKind,
    options: zones.map(({ id, name }) => ({ key: `zone:${id}`, label: name || zoneKind })),
  };
}

/** All links of a habit, with a button that adds more. */
export function habitLinksField(store: PlanStore, habit: Habit): HTMLElement {
  const { data } = store;
  const { id } = habit;
  const list = recordById(data.lists, listIdOfHabit(data, habit));
  const pillars = buildPillarChips(store, {
    ids: pillarIdsOf(habit),
    inherited: list && { ids: pillarIdsOf(list), from: `From ${listLabel(data, list)}` },
    idsNow: () => pillarIdsOf(recordById(data.habits, id)),
    onChange: (ids) => store.batch('Changed the pillars', () => store.setPillars('habit', id, ids)),
  });
  const link = (kind: string, linked: string, on: boolean) => {
    if (kind !== 'zone') {
      store.setLink('habit', id, { kind, id: linked } as ItemLink, on);
      return;
    }
    const others = (recordById(data.timeBlocks, linked)?.habitIds ?? []).filter((other) => other !== id);
    store.updateTimeBlock(linked, { habitIds: on ? [...others, id] : others });
  };
  return itemLinksField({
    title: 'Link to this habit',
    pillars,
    chips: linkedChips(data, habit),
    kinds: [
      goalLinkChoices(data, new Set(goalsOfHabit(habit))),
      noteLinkChoices(data, new Set(notesOfHabit(habit))),
      zoneChoices(data, habit),
    ],
    link,
  });
}
