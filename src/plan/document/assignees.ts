import { cutText, foldSpaces } from '#foundation/text.ts';
import type { CustomAssignee } from './settings-types.ts';

/** The most characters in the name of a custom assignee. */
export const assigneeNameMax = 40;

/** The name as it is stored: repeated spaces folded, and cut to the longest allowed length. */
export function cleanAssigneeName(name: string): string {
  return cutText(foldSpaces(name), assigneeNameMax).trimEnd();
}

/** The custom assignee with this name, ignoring upper and lower case. */
export function findAssigneeByName(
  assignees: readonly CustomAssignee[] | undefined,
  name: string,
): CustomAssignee | undefined {
  const wanted = cleanAssigneeName(name).toLowerCase();
  return wanted ? assignees?.find((assignee) => assignee.name.toLowerCase() === wanted) : undefined;
}

/** The value of a task's `assignee` field when the task is assigned to a custom assignee. */
export function customAssigneeRef(id: string): string {
  return `ca:${id}`;
}

/** Whether this value of a task's `assignee` field stands for a custom assignee, not for somebody on a share. */
export function isCustomAssigneeRef(assignee: string | null | undefined): assignee is string {
  return assignee?.startsWith('ca:') ?? false;
}
