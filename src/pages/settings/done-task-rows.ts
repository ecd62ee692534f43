/*
 * Builds one or two rows about done tasks: the time to keep them is offered just while the stored
 * mode is "show".
 */
import { selectRow } from '#foundation/ui/setting-rows.ts';
import type { BlockSettingsContext } from '#pages/block-kinds.ts';
import {
  completedKeepChoices,
  completedKeepOf,
  completedShowChoices,
  completedShowMode,
} from '#plan/tasks/completed-display.ts';

/** The settings for whether a block shows done tasks, and for how long. */
export function doneTasksFields({
  block,
  write,
}: Pick<BlockSettingsContext, 'block' | 'write'>): HTMLElement[] {
  const { config } = block;
  const shown = completedShowMode(config);
  const keep = completedKeepOf(config);
  // Picking "show" also stores the keep time in effect, so the second row starts from a saved
  // value; other picks write `done` alone.
  const rows = [
    selectRow('Show', shown, completedShowChoices, (done) =>
      write(done === 'show' ? { done, doneKeep: keep } : { done }),
    ),
  ];
  if (shown === 'show') {
    rows.push(selectRow('Keep for', keep, completedKeepChoices, (doneKeep) => write({ doneKeep })));
  }
  return rows;
}
