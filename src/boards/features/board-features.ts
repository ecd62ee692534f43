/*
 * Holds the catalog of what can be shown about a goal, project or list, and draws one entry of it
 * by id. An entry supplies either the contents of a column, which is then wrapped in the common
 * column frame, or a panel that builds its own element. Both get the same context of store and
 * board, and both may return nothing when they do not apply to that board. Some parts are reached
 * through the boardPieces registry instead of an import, so they must be registered before they
 * are drawn.
 */
import { type BoardColumnSpec, renderBoardColumn } from '#boards/board-column.ts';
import { boardCreators } from '#boards/board-creators.ts';
import { boardPieces } from '#boards/board-pieces.ts';
import { renderLaneStrip } from '#boards/strip/lane-strip.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { renderNoteCard } from '#notes/cards/note-card.ts';
import type { Project } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { FeatureContext, FeaturePanel } from './feature-panels.ts';
import * as panels from './feature-panels.ts';

/**
 * Rows drawn at most; the entries beyond them are only counted.
 */
const mostHistory = 80;

/** A part of a goal, project or list that can be a block on its page. */
export interface BoardFeature {
  /**
   * Block settings store this id as the chosen part, so changing one would leave existing blocks
   * pointing at nothing.
   */
  id: string;
  label: string;
  blurb: string;
  /** Most features are drawn as a column with a head. The others have a panel. */
  column?: (context: FeatureContext) => Omit<BoardColumnSpec, 'id' | 'label'> | undefined;
  panel?: FeaturePanel;
}

/** A project in one line: its name, its due date and its definition of done. */
export function projectLine({ title, targetDate, definitionOfDone }: Project): HTMLElement {
  // Missing parts are dropped before joining. With only a due date the line has no separator, and
  // with neither part the span stays empty.
  const more = [
    targetDate && `due ${relativeDay(targetDate)}`,
    definitionOfDone?.trim() && `Done means: ${definitionOfDone.trim()}`,
  ];
  return makeDiv(
    'project-line',
    buildIcon(iconPaths.note, 15),
    makeDiv('', title, makeSpan('', more.filter(Boolean).join(' · '))),
  );
}

function projectsColumn({ store, kind, id }: FeatureContext) {
  // Projects that are no longer active are left out. When none remain, or the board is not a goal,
  // the whole column is absent instead of empty.
  const projects = store.data.projects.filter(({ goalId, status }) => goalId === id && status === 'active');
  return kind === 'goal' && projects.length > 0 ? { rows: projects.map(projectLine) } : undefined;
}

/**
 * Returns a column even without any notes, because the field for adding one has to stay reachable.
 */
function notesColumn({ store, kind, id }: FeatureContext) {
  const add = (title: string, body?: string) => void boardCreators(store, { kind, id }).note(title, body);
  return {
    rows: store
      .notesFor(kind, id)
      .filter(({ laneId }) => !laneId)
      .map((note) => renderNoteCard(store, note)),
    adds: [{ label: 'Note', placeholder: 'Take a note…', compose: true, onAdd: add }],
  };
}

/**
 * Lists have no history here, and neither has a board when no history piece is registered. Both
 * cases end as an empty array and so as no column.
 */
function historyColumn({ store, kind, id }: FeatureContext) {
  const entries = (kind !== 'list' && boardPieces.boardHistoryEntries?.(store, { kind, id })) || [];
  if (entries.length === 0) return undefined;
  // The first entries are kept and the rest are called older, so the piece has to deliver them
  // newest first.
  const rows = entries.slice(0, mostHistory).map(({ at, kind: what, text, detail }) => {
    const day = relativeDay(dateKeyOf(at));
    return buildElement(
      'div',
      { class: 'history-line', dataset: { kind: what } },
      text,
      makeSpan('', detail ? `${day} · ${detail}` : day),
    );
  });
  // With 85 entries this is 5 and a closing line is added. With 80 or fewer it is zero or negative
  // and nothing is added.
  const older = entries.length - mostHistory;
  if (older > 0) rows.push(makeDiv('history-line', `${older} older entries not shown.`));
  return { rows };
}

/** The feature of a block without a chosen one. */
export const usualFeature = 'tasks';

/** The features that are offered, in order. */
export const boardFeatureCatalog: readonly BoardFeature[] = [
  { id: 'notes', label: 'Notes', blurb: 'What is written down about it.', column: notesColumn },
  {
    id: 'events',
    label: 'Events',
    blurb: 'What is on the calendar for it.',
    // Looked up in the registry when drawn, not when the catalog is built, so the piece may be
    // registered after this module has loaded.
    column: ({ store, id }) => ({ custom: boardPieces.renderBoardEvents(store, id) }),
  },
  {
    id: 'history',
    label: 'History',
    blurb: 'Everything that has happened to it.',
    column: historyColumn,
  },
  {
    id: 'measure',
    label: 'Measure',
    blurb: 'Start, now and target, with the bar. Goals only.',
    panel: panels.measurePanel,
  },
  {
    id: 'projects',
    label: 'Projects',
    blurb: 'The projects under it. Goals only.',
    column: projectsColumn,
  },
  {
    id: 'actions',
    label: 'Actions',
    blurb: 'Edit, close, pin — the things you do to this list.',
    panel: panels.actionsPanel,
  },
  {
    id: 'plan',
    label: 'Plan',
    blurb: 'The cadence and the target date. Goals only.',
    panel: panels.planPanel,
  },
  {
    id: 'coach',
    label: 'What Assistant knows',
    blurb: 'The context Assistant reads. Goals only.',
    panel: panels.assistantPanel,
  },
  {
    id: 'checkin',
    label: 'Check-in',
    blurb: 'Schedule a coach follow-up about this.',
    panel: panels.checkInPanel,
  },
  {
    id: 'deadline',
    label: 'Deadline',
    blurb: 'The date this is working toward, and what is left.',
    panel: panels.deadlinePanel,
  },
  {
    id: 'goal',
    label: 'The goal, and why',
    blurb: 'What you are after and the reason for it, on the list rather than in a drawer.',
    panel: panels.goalPanel,
  },
  {
    id: 'progress',
    label: 'Progress',
    blurb: 'How much of what is on this list is done.',
    panel: panels.progressPanel,
  },
];

/** Features that are still drawn on existing pages, but no longer offered. */
const otherFeatures: readonly BoardFeature[] = [
  {
    id: usualFeature,
    label: 'Tasks',
    blurb: '',
    // The lane strip replaces the rows and the column goes without a head, which is why the label
    // is not seen there.
    column: ({ store, kind, id }) => ({
      rows: [],
      headless: true,
      custom: renderLaneStrip({ store, board: { kind, id } }),
    }),
  },
  { id: 'gtasks', label: 'Google Tasks', blurb: '', panel: panels.googleTasksPanel },
];

/** A feature of a board by its id. */
export function boardFeature(id: string): BoardFeature | undefined {
  // Also searches the features that are no longer offered, so that blocks which already use them
  // keep working.
  return [...boardFeatureCatalog, ...otherFeatures].find((feature) => feature.id === id);
}

/** Lets notes be dragged out of the columns of the board. */
function bindLooseNotes({ store }: FeatureContext, column: HTMLElement): void {
  // Makes the notes column the counterpart of the lanes: it lists notes without a lane, so taking
  // the lane away is what brings a note back into it.
  column.title = 'Notes with no column. Drag one out of a column to put it back here.';
  bindDropTarget(column, {
    kind: 'note',
    // The null clears the lane. The batch gives the change its name, "Moved".
    drop: ({ id }) => store.batch('Moved', () => store.setNoteLane(id, null)),
  });
}

/** Draws a feature of a board. Undefined if there is nothing to show. */
export function renderBoardFeatureBlock(
  store: PlanStore,
  kind: BoardKind,
  boardId: string,
  featureId: string,
): HTMLElement | undefined {
  // An unknown id, for example from a block whose feature no longer exists, draws nothing and does
  // not throw.
  const feature = boardFeature(featureId);
  if (!feature) return undefined;
  // The id in the context is that of the board, not that of the feature.
  const context: FeatureContext = { store, kind, id: boardId };
  const spec = feature.column?.(context);
  // Reached by panel features and by columns with nothing to show. The latter have no panel
  // either, so they end as undefined; a null from a panel becomes undefined too.
  if (!spec) return feature.panel?.(context) ?? undefined;
  // The second argument names the board by kind and id, such as "goal:g-run".
  const column = renderBoardColumn({ id: feature.id, label: feature.label, ...spec }, `${kind}:${boardId}`);
  if (feature.id === 'notes') bindLooseNotes(context, column);
  return column;
}
