import { recordById } from '#foundation/records.ts';
import { editableLinkChips } from '#foundation/ui/link-chips.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { listBoards } from '#plan/lists/board-reads.ts';

/** The lists, goals, pillars and habits that a zone is reserved for. */
export type ZoneLinks = Required<Pick<TimeBlock, 'boardIds' | 'pillarIds' | 'habitIds'>>;

/** Something that a zone can be reserved for. */
interface LinkTarget {
  id: string;
  label: string;
}

/** For each kind of link: what can be linked, and the name of a link that is no longer offered. */
const linkKinds: readonly {
  kind: string;
  field: keyof ZoneLinks;
  offered: (plan: PlanDocument) => LinkTarget[];
  nameOf: (plan: PlanDocument, id: string) => string | undefined;
}[] = [
  {
    kind: 'List',
    field: 'boardIds',
    offered: (plan) => listBoards(plan).map(({ id, name }) => ({ id, label: name })),
    nameOf: (plan, id) => recordById(plan.lists, id)?.name ?? recordById(plan.goals, id)?.title,
  },
  {
    kind: 'Pillar',
    field: 'pillarIds',
    offered: (plan) => plan.pillars.map(({ id, name }) => ({ id, label: name })),
    nameOf: (plan, id) => recordById(plan.pillars, id)?.name,
  },
  {
    kind: 'Habit',
    field: 'habitIds',
    offered: (plan) => plan.habits.filter(isHabitTracking).map(({ id, label }) => ({ id, label })),
    nameOf: (plan, id) => recordById(plan.habits, id)?.label,
  },
];

/** The names of what a zone is reserved for. Deleted records are left out. */
export function zoneLinkNames(plan: PlanDocument, zone: Partial<ZoneLinks>): string[] {
  return linkKinds.flatMap(({ field, offered, nameOf }) => {
    const ids = zone[field] ?? [];
    const names = new Map(ids.length ? offered(plan).map(({ id, label }) => [id, label]) : []);
    return ids.flatMap((id) => names.get(id) ?? nameOf(plan, id) ?? []);
  });
}

/** Chips for linking a zone to lists, pillars and habits. */
export function zoneLinkChips(plan: PlanDocument, links: ZoneLinks): HTMLElement {
  const kinds = linkKinds.map(({ kind, field, offered, nameOf }) => {
    const targets = offered(plan).map(({ id, label }) => ({ id, key: `${field}:${id}`, label }));
    const linked = links[field].map((id) => {
      const known = targets.find((target) => target.id === id);
      return { kind, key: `${field}:${id}`, label: known?.label ?? nameOf(plan, id) ?? kind };
    });
    return { kind, linked, options: targets.filter(({ id }) => !links[field].includes(id)) };
  });
  const fieldAndId = (key: string) => {
    const at = key.indexOf(':');
    return { field: key.slice(0, at) as keyof ZoneLinks, id: key.slice(at + 1) };
  };
  return editableLinkChips({
    title: 'Link to this zone',
    chips: kinds.flatMap(({ linked }) => linked),
    kinds,
    add(key) {
      const { field, id } = fieldAndId(key);
      links[field] = [...links[field], id];
    },
    remove(key) {
      const { field, id } = fieldAndId(key);
      links[field] = links[field].filter((other) => other !== id);
    },
  });
}
