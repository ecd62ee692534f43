import { recordById } from '#foundation/records.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { checkInSlotText } from '#plan/assistant/check-in-words.ts';
import type { CheckIn } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { navRow } from './nav-row.ts';
import { sideHeading } from './section.ts';

const mostShown = 8;

/** The name of the item that a check-in is about. */
export function checkInTargetName(plan: PlanDocument, type: CheckIn['targetType'], id: string): string {
  switch (type) {
    case 'goal':
      return recordById(plan.goals, id)?.title ?? 'a goal';
    case 'project':
      return recordById(plan.projects, id)?.title ?? 'a project';
    case 'habit':
      return recordById(plan.habits, id)?.label ?? 'a habit';
    case 'pillar':
      return recordById(plan.pillars, id)?.name ?? 'a pillar';
    default:
      return recordById(plan.tasks, id)?.title ?? 'something';
  }
}

/** The page with the items of this kind. */
function checkInTargetPage(type: CheckIn['targetType']): string {
  return type === 'task' ? 'tasks' : `${type}s`;
}

/** The planned check-ins of the Assistant. */
export function renderCheckInList({ store, go }: ShellCore): HTMLElement {
  const isOn = store.data.settings.checkIns?.enabled === true;
  const active = isOn ? store.data.checkIns.filter(({ status }) => status === 'active') : [];
  const note = (text: string) => buildElement('p', { class: 'side-note' }, text);
  return makeDiv(
    'side-section',
    sideHeading('Check-ins'),
    active.length === 0 && note(isOn ? 'None yet' : 'Off'),
    active.slice(0, mostShown).map((checkIn) =>
      navRow({
        mark: buildIcon(iconPaths.clock, 16),
        label: checkInTargetName(store.data, checkIn.targetType, checkIn.targetId),
        title: checkInSlotText(checkIn),
        onClick: () => go(checkInTargetPage(checkIn.targetType)),
      }),
    ),
    active.length > mostShown && note(`and ${active.length - mostShown} more`),
  );
}
