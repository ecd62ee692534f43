import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import { splitColumn } from '#plan/boards/board-columns.ts';
import { savedSequence, swimlaneGroupOf } from '#plan/boards/board-view.ts';
import { bandOrDefault, swimlaneSlotOf } from '#plan/boards/lanes.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { renderTaskComposeLine } from '#tasks/capture/compose-line.ts';
import { renderStripColumns } from './columns.ts';
import type { Strip } from './content.ts';
import { type Band, ensureLanes, groupColumnDrop, putInBand } from './drops.ts';
import { renderLaneAdder } from './lane-adder.ts';

function bandHead(
  label: HTMLElement,
  tasks: readonly Task[] | undefined,
  ...more: (Node | false)[]
): HTMLElement {
  const open = tasks?.filter(({ status }) => status === 'open').length;
  return buildElement(
    'header',
    { class: 'band-head' },
    label,
    open !== undefined && makeSpan('bcol-count', String(open)),
    more,
  );
}

/** Bands from a grouping. Each has the tasks of its group. */
function groupedBands(strip: Strip, grouping: string): HTMLElement[] {
  const { store, board, slot, view, config, tasks, today, setView } = strip;
  const groups = applySequence(
    splitColumn(store.data, tasks, grouping, view, today),
    savedSequence(config.laneSeqs, grouping),
    ({ id }) => id,
  );
  const order = groups.map(({ id }) => id);
  return groups.map((group) => {
    const band: Band = { key: group.id, move: groupColumnDrop(strip, grouping, group.id) };
    const head = bandHead(buildElement('h2', { class: 'band-name' }, group.label), group.tasks);
    const element = makeDiv('band', head, renderStripColumns(strip, group.tasks, band));
    if (setView) {
      bindGroupOrderDrag(
        head,
        element,
        `lane:${board.kind}:${board.id}:${slot}:${grouping}`,
        group.id,
        order,
        (ids) => setView({ laneSeqs: { ...(config.laneSeqs as object), [grouping]: ids } }),
        'y',
      );
    }
    return element;
  });
}

/** Bands that the person has made. */
function ownBands(strip: Strip): HTMLElement[] {
  const { store, board, tasks, bands } = strip;
  const remove = ({ id, name }: Lane) => {
    const title = `Remove the ${name} band. Nothing on it is deleted — everything moves up to the first band.`;
    return removeButton(title, () => store.deleteLane(board.kind, board.id, id), { title });
  };
  const first = bands[0]?.id;
  return bands.map((lane) => {
    const name = renameableLabel(lane.name, 'band-name', (to) =>
      store.renameLane(board.kind, board.id, lane.id, to),
    );
    const here = tasks.filter((task) => (bandOrDefault(task.bandId, bands) || first) === lane.id);
    return makeDiv(
      'band',
      bandHead(name, undefined, bands.length > 1 && remove(lane)),
      renderStripColumns(strip, here, { key: lane.id, lane }),
    );
  });
}

/** The line for new tasks above the bands. They go to the first column of the first band. */
function composeLine(strip: Strip): HTMLElement | undefined {
  const { store, board, slotLanes, bands } = strip;
  const [lane] = slotLanes;
  const [first] = bands;
  if (!lane || !first) return undefined;
  const band: Band = { key: first.id, lane: first };
  return renderTaskComposeLine(store, {
    key: `swim:${board.id}`,
    board,
    quiet: true,
    toast: (text) => showPlainToast(text),
    after: (id) => {
      ensureLanes(strip, lane, band);
      store.setTaskLane(id, lane.id);
      putInBand(strip, id, band);
    },
  });
}

/** Columns with bands that cross them. Each task is in one column and one band. */
export function renderSwimlanes(strip: Strip): HTMLElement[] {
  const { store, board, slot, view, config, isListPage, isByColumn } = strip;
  const grouping = swimlaneGroupOf(config, view.group);
  const isOwn = grouping === 'custom';
  const bands = isOwn ? ownBands(strip) : groupedBands(strip, grouping);
  const compose = isListPage && isByColumn ? composeLine(strip) : undefined;
  const [word, label] = isListPage ? (['Swimlane', 'Add a swimlane'] as const) : (['Divider'] as const);
  const adder = isOwn && renderLaneAdder(store, board.kind, board.id, swimlaneSlotOf(slot), word, label);
  return [compose, ...bands, adder].flatMap((part) => part || []);
}
