import { durationLabel } from '#foundation/dates.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import type { TaskDefaults } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { defaultImpactLevel, impactEnabled, impactLevels } from '#plan/tasks/impact.ts';

interface Choice {
  id: string;
  label: string;
}

const days: readonly Choice[] = [
  { id: 'none', label: 'No date' },
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
];
const durations: readonly Choice[] = [15, 30, 60, 120].map((minutes) => ({
  id: String(minutes),
  label: durationLabel(minutes),
}));

/**
 * The settings that new tasks of a list start with. `onChange` only gets the changed settings. Undefined stands for the
 * default from the person's own settings.
 */
export function taskDefaultsPicker(
  plan: PlanDocument,
  current: TaskDefaults,
  onChange: (changes: Changes<TaskDefaults>) => void,
): HTMLElement {
  const row = (
    name: string,
    choices: readonly Choice[],
    chosen: string | undefined,
    usual: string | undefined,
    pick: (id: string | undefined) => void,
  ) => {
    const usualLabel = choices.find(({ id }) => id === usual)?.label;
    const standard = { id: '', label: usualLabel ? `Default (${usualLabel})` : 'Default' };
    const shown = choices.some(({ id }) => id === chosen) ? chosen : '';
    return selectRow(name, shown ?? '', [standard, ...choices], (id) => pick(id || undefined));
  };
  const { newTaskDay = 'none' } = plan.settings;
  return makeDiv(
    'task-defaults',
    impactEnabled(plan) &&
      row('Impact', impactLevels.toReversed(), current.impact, defaultImpactLevel(plan), (id) =>
        onChange({ impact: impactLevels.find((level) => level.id === id)?.id }),
      ),
    row('Day', days, current.day, days.some(({ id }) => id === newTaskDay) ? newTaskDay : 'none', (day) =>
      onChange({ day }),
    ),
    row('Duration', durations, current.estimateMin?.toString(), undefined, (minutes) =>
      onChange({ estimateMin: minutes ? Number(minutes) : undefined }),
    ),
  );
}
