import { foldSpaces, sameName } from '#foundation/text.ts';
import type { PlanDocument } from './plan-document.ts';

/** Kinds of record that may not carry one name twice. */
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
    case 'board':
      return [
        ...plan.lists.filter((list) => !list.isDefault && !list.isInbox && !list.archivedAt),
        ...plan.projects.filter((project) => !project.archivedAt).map(titled),
      ];
    case 'vision':
      return plan.goals.filter((goal) => !goal.archivedAt).map(titled);
    case 'view':
      return plan.dashboards;
    case 'pillar':
      return plan.pillars;
  }
}

/** Whether another record of a kind has a name already; an empty name never clashes. */
export function nameTaken(plan: PlanDocument, kind: NamedKind, name: string, exceptId?: string): boolean {
  if (!foldSpaces(name)) return false;
  return namesOfKind(plan, kind).some((item) => item.id !== exceptId && sameName(item.name, name));
}

/** What a person is told who picks a name that is taken. */
export function nameTakenMessage(kind: NamedKind, name: string): string {
  return `You already have a ${kindWords[kind]} called “${name.trim()}”. Pick another name.`;
}

/** What a person is told whose new item got another name than the one typed. */
export function renamedMessage(kind: NamedKind, name: string, freeName: string): string {
  return `You already have a ${kindWords[kind]} called “${name.trim()}”, so this one is “${freeName}”.`;
}

/** A name for an item: the wanted one, or the first free of it with 2, 3 and so on behind it. */
export function freeItemName(plan: PlanDocument, kind: NamedKind, name: string, exceptId?: string): string {
  const wanted = name.trim();
  if (!nameTaken(plan, kind, wanted, exceptId)) return wanted;
  for (let n = 2; n <= 999; n++) {
    if (!nameTaken(plan, kind, `${wanted} ${n}`, exceptId)) return `${wanted} ${n}`;
  }
  return wanted;
}

/** A name for a copy that none of the taken names equals. */
export function copyName(name: string, takenNames: readonly string[]): string {
  const copy = `${name} copy`;
  const taken = new Set(takenNames);
  if (!taken.has(copy)) return copy;
  for (let n = 2; n <= 499; n++) {
    if (!taken.has(`${copy} ${n}`)) return `${copy} ${n}`;
  }
  return `${copy} ${Date.now()}`;
}
