import './assigned-to-me.css';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import type { TaskForMe } from '#cloud/sharing/shares-on-device.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { tickPress } from '#tasks/row/tick-press.ts';

interface AssignedOptions {
  /** The most tasks to show. */
  limit?: number;
  /** Leaves out tasks for later days. */
  day?: DayKey | undefined;
  /** Whether a share counts with only the person's own tasks or with all. */
  whose?: (shareId: string) => 'mine' | 'all';
  /** Which shares count; all unless it is given. */
  isShown?: (shareId: string) => boolean;
}

function assignedRow(engine: ShareEngine, { share, rec }: TaskForMe, go: ShellHooks['go']): HTMLElement {
  const { title, scheduledFor, deadline } = rec.data;
  const tick = smallCheckbox(false, `Done: ${title}`);
  tick.disabled = !engine.can(share.id, 'complete');
  const show = (isDone: boolean) => {
    row.classList.toggle('is-ticked', isDone);
    tick.checked = isDone;
  };
  const change = (isDone: boolean) => void engine.setDone(share.id, rec.record_id, isDone);
  tick.addEventListener('change', tickPress({ row: () => row, show, change }));
  const day = deadline ? ` · Due ${deadline}` : scheduledFor && ` · ${scheduledFor}`;
  const row = buildElement(
    'li',
    { class: 'assigned-row', dataset: { record: `shared-task:${rec.record_id}` } },
    tick,
    makeDiv(
      'assigned-text',
      makeSpan('', title),
      makeButton(
        'assigned-where',
        () => go('shared', share.id),
        buildIcon(iconPaths.people, 12),
        share.name || 'Shared list',
      ),
      day && makeSpan('assigned-day', day),
    ),
  );
  return row;
}

/** The open tasks that others have assigned to the person. Null if there are none. */
export function renderAssignedToMe(
  engine: ShareEngine,
  go: ShellHooks['go'],
  {
    limit = Number.POSITIVE_INFINITY,
    day: lastDay,
    whose = () => 'mine',
    isShown = () => true,
  }: AssignedOptions = {},
): HTMLElement | null {
  const tasks = engine.forMe(whose).filter(({ share, rec: { data } }) => {
    const day = data.scheduledFor ?? data.deadline;
    if (!isShown(share.id)) return false;
    return !lastDay || !day || day <= lastDay;
  });
  if (tasks.length === 0) return null;
  const left = tasks.length - limit;
  // The Shared page only has what is assigned to the person.
  const pageOfAll = tasks.some(({ share }) => whose(share.id) === 'all') ? 'tasks' : 'shared';
  return makeDiv(
    'assigned-list',
    buildElement(
      'ul',
      null,
      tasks.slice(0, limit).map((task) => assignedRow(engine, task, go)),
    ),
    left > 0 && makeButton('mini-btn', () => go(pageOfAll), `${left} more`),
  );
}
