import { foldSpaces, sameName } from '#foundation/text.ts';
import type { PlanDocument } from './plan-document.ts';

/** Kinds of record in which no two may have the same name. */
export type NamedKind = 'board' | 'vision' | 'view' | 'pillar';

const kindWords: Readonly<Record<NamedKind, string>> = {
  board: 'list',
  vision: 'goal or dream',
  view: 'view',
  pillar: 'pillar',
};

/** The records that a new name of a kind is compared with. */
export function namesOfKind(plan: PlanDocument, kind: NamedKind): { id: string; name: string }[] {
  const titled = ({ id, title }: { id: string; title: string }) => ({ id, name: title });
  switch (kind) {
    case 'board': {
      const lists = plan.lists.filter((list) => !list.isDefault);
      // A list that was made from a project has its own name.
      const isShown = ({ id }: { id: string }) => !lists.some((list) => list.projectId === id);
      return [
        ...lists.filter((list) => !list.isInbox && !list.archivedAt),
        ...plan.projects.filter((project) => !project.archivedAt && isShown(project)).map(titled),
      ];
    }
    case 'vision':
      return plan.goals.filter((goal) => !goal.archivedAt).map(titled);
    case 'view':
      return plan.dashboards;
    case 'pillar':
      return plan.pillars;
  }
}

/** Whether another record of the same kind already has this name. An empty name never clashes. */
export function nameTaken(plan: PlanDocument, kind: NamedKind, name: string, exceptId?: string): boolean {
  if (!foldSpaces(name)) return false;
  return namesOfKind(plan, kind).some((item) => item.id !== exceptId && sameName(item.name, name));
}

/** The message for a person who has picked a name that is taken. */
export function nameTakenMessage(kind: NamedKind, name: string): string {
  return `You already have a ${kindWords[kind]} called “${name.trim()}”. Pick another name.`;
}

/** The message when a new item was given another name because the one typed was taken. */
export function renamedMessage(kind: NamedKind, name: string, freeName: string): string {
  return `You already have a ${kindWords[kind]} called “${name.trim()}”, so this one is “${freeName}”.`;
}

/** The wanted name for an item, or that name followed by the first free number from 2 on if it is taken. */
export function freeItemName(plan: PlanDocument, kind: NamedKind, name: string, exceptId?: string): string {
  const wanted = name.trim();
  if (!nameTaken(plan, kind, wanted, exceptId)) return wanted;
  for (let n = 2; n <= 999; n++) {
    if (!nameTaken(plan, kind, `${wanted} ${n}`, exceptId)) return `${wanted} ${n}`;
  }
  return wanted;
}

/** A name for a copy that is not among the taken names. */
export function copyName(name: string, takenNames: readonly string[]): string {
  const copy = `${name} copy`;
  const taken = new Set(takenNames);
  if (!taken.has(copy)) return copy;
  for (let n = 2; n <= 499; n++) {
    if (!taken.has(`${copy} ${n}`)) return `${copy} ${n}`;
  }
  return `${copy} ${Date.now()}`;
}
