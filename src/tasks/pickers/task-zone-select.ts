import { clockText } from '#foundation/dates.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { zonesOf } from '#plan/calendar/zones.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask } from '#tasks/change-task.ts';

/** The choice that keeps scheduling hours of the task itself. They are from before dedicated zones existed. */
const ownHours = 'own';

/** The menu for the dedicated zone in which a task is scheduled. */
export function taskZoneSelect(store: PlanStore, task: Task): HTMLSelectElement {
  const zones = zonesOf(store.data).filter(({ dns }) => !dns);
  const windows = task.schedPref?.windows ?? [];
  const [first] = windows;
  const ownLabel =
    first && windows.length === 1
      ? `${clockText(first.from)}–${clockText(first.to)}`
      : `${windows.length} windows`;
  const option = (value: string, label: string) => buildElement('option', { value }, label);
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'Dedicated zone',
      title: zones.length
        ? 'Find a time keeps it inside this zone'
        : 'Make dedicated zones on the Calendar to pick one here',
      onChange: () => {
        if (select.value === ownHours) return;
        changeTask(store, task.id, 'Changed the dedicated zone', {
          zoneId: select.value || undefined,
          schedPref: null,
        });
      },
    },
    option('', 'Its list’s'),
    first && !task.zoneId && option(ownHours, ownLabel),
    zones.map(({ id, name }) => option(id, name)),
  );
  const hasZone = zones.some(({ id }) => id === task.zoneId);
  select.value = hasZone ? (task.zoneId ?? '') : first && !task.zoneId ? ownHours : '';
  return select;
}
