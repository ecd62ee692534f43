import { cutText, foldSpaces } from '#foundation/text.ts';
import type { CustomAssignee } from './settings-types.ts';

/** The most characters in the name of a custom assignee. */
export const assigneeNameMax = 40;

/** A name as custom assignees carry it. */
export function cleanAssigneeName(name: string): string {
  return cutText(foldSpaces(name), assigneeNameMax).trimEnd();
}

/** The custom assignee with a name, upper and lower case alike. */
export function findAssigneeByName(
  assignees: readonly CustomAssignee[] | undefined,
  name: string,
): CustomAssignee | undefined {
  const wanted = cleanAssigneeName(name).toLowerCase();
  return wanted ? assignees?.find((assignee) => assignee.name.toLowerCase() === wanted) : undefined;
}

/** What a task holds in `assignee` when it is assigned to a custom assignee. */
export function customAssigneeRef(id: string): string {
  return `ca:${id}`;
}

/** Whether a task with this value in `assignee` is assigned to a custom assignee, and not to a person. */
export function isCustomAssigneeRef(assignee: string | null | undefined): assignee is string {
  return assignee?.startsWith('ca:') ?? false;
}
