/*
 * Builds the panes of the settings window for one board, a goal or a list. The board's record is
 * looked up once and bundled with the page's store and navigation into one settings object, from
 * which the row builders take what they need. A builder gives an empty or undefined result where a
 * setting doesn't apply, so the order of the panes stays the same while their bodies differ.
 * Changes go to the store, and actions that put the board away then navigate elsewhere. The only
 * state kept here between draws is which board has its icon picker open.
 */
import './board-settings.css';
import { boardPieces } from '#boards/board-pieces.ts';
import { confirmDeleteList } from '#boards/delete-list.ts';
import { listShapeChoices } from '#boards/group-sort/board-group-sort.ts';
import { linkedLookOf, listWidthOf } from '#boards/list-look.ts';
import type { BoardRef } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { iconFold } from '#foundation/ui/icon-fold.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { showLightToast, undoToast } from '#foundation/ui/toasts.ts';
import { listFeatures } from '#plan/boards/board-features.ts';
import type { BoardFields, PlanList } from '#plan/document/board-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { goalCategory, goalKindLabel } from '#plan/goals/goal-categories.ts';
import type { BoardIdentity } from '#plan/lists/board-identity.ts';
import { boardRecord, boardShowMode, boardTitleOf } from '#plan/lists/board-reads.ts';
import { captureList } from '#plan/lists/inbox.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { hasScreen } from '#shell/page-builders.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import { renderPinSelect } from '#shell/sidebar/link-settings.ts';
import { listShapeOf } from '#store/list-shape.ts';
import { linkChips } from '#tasks/pickers/object-link-chips.ts';
import { threadPane } from '#tasks/window/item-tabs.ts';
import { mentionNames, threadAccess } from '#tasks/window/item-thread.ts';
import { boardFolderSelect } from './board-folder-select.ts';
import { boardCalendarRow } from './calendar-row.ts';
import { featuresRow } from './feature-rows.ts';
import { newTaskRows } from './new-task-rows.ts';
import type { PageSettings } from './page-panes.ts';
import { schedulingRows } from './scheduling-rows.ts';
import { recordNameField } from './settings-fields.ts';

/**
 * In milliseconds, for the toast that says why a list was not deleted.
 */
const refusalMs = 5_000;

/** The board whose settings are drawn, and their window. */
interface BoardSettings extends PageSettings {
  readonly board: BoardIdentity;
  /**
   * The stored fields of the same board. No panes are built without it, so the rows can read it
   * unchecked.
   */
  readonly record: BoardFields;
  /** The board as a list or as a goal, whichever it is. */
  readonly list: PlanList | undefined;
  /**
   * At most one of the two is set, because each is looked up only for its own kind. Rows test them
   * to decide whether they apply.
   */
  readonly goal: Goal | undefined;
}

/** The id of the board whose icon picker is open. */
const iconsOpenFor = new Signal<string | undefined>(undefined);
// The signal belongs to the module and outlives the page, so without this the picker would still
// count as open on the next visit to the same board.
onLeavePage(() => {
  iconsOpenFor.value = undefined;
});

/**
 * Entries may be false or undefined as well as elements, which lets the builders write a row as a
 * condition followed by `&&`.
 */
type Rows = SidePane['body'];

/**
 * The signal holds a single id, so opening the picker of one board closes that of another.
 */
function iconRow({ store, board, record }: BoardSettings): HTMLElement {
  const { kind, id } = board;
  const isOpen = iconsOpenFor.value === id;
  const fold = iconFold({
    label: 'Pick an icon and color',
    value: record.glyph,
    hue: record.hue,
    isOpen,
    onToggle() {
      // The next state is worked out from the one at drawing time, so the row has to be drawn
      // again between two toggles.
      iconsOpenFor.value = isOpen ? undefined : id;
    },
    // A pick of null or undefined goes to the store as an empty string, while a hue is passed on
    // as it comes.
    onPick: (picked) => store.setBoardGlyph(kind, id, picked ?? ''),
    onHue: (picked) => store.setBoardHue(kind, id, picked),
  });
  return settingsRow('Icon and color', fold, { wide: true });
}

/**
 * Goals get no such row here; the undefined result takes its place among the board's rows.
 */
function descriptionRow({ store, list }: BoardSettings): HTMLElement | undefined {
  if (!list) return undefined;
  const describe = (text: string) => store.describeList(list.id, text);
  return settingsRow(
    'Description',
    renameableLabel(list.description ?? '', 'set-text', describe, 'Add a description'),
  );
}

/**
 * The ids are what the store receives, so "Never" is passed on as 'hide'. `as const` keeps them as
 * literal types instead of widening them to string.
 */
const showModes = [
  { id: 'show', label: 'Always' },
  { id: 'auto', label: 'If not empty' },
  { id: 'hide', label: 'Never' },
] as const;

const statuses = [
  { id: 'active', label: 'Active' },
  { id: 'someday', label: 'Someday' },
] as const;

/**
 * Whether new tasks go to this list. Then it can't be marked as someday or archived, because new tasks would be hidden.
 */
function takesNewTasks({ store, list }: BoardSettings): boolean {
  // Either test is enough: the inbox stays protected even if captureList returns another list. For
  // a goal the list is undefined and the answer is false, so a goal can still be archived.
  return list !== undefined && (list.isInbox || captureList(store.data)?.id === list.id);
}

/** The settings for where a list appears outside its own page. */
function listPlaceRows(settings: BoardSettings): Rows {
  // Goals have none of these settings. For a list, flags that were never stored count as false.
  const { store, list } = settings;
  if (!list) return [];
  const { id, secluded = false, offBalance = false, someday } = list;
  // The switch's callback gets no new value, so this one negates the value known at drawing time.
  // Balance stores the opposite of what its switch shows: with offBalance false the switch is on,
  // and flipping it calls setListOffBalance(id, true).
  const flip = (set: (on: boolean) => void, on: boolean) => () => {
    set(!on);
  };
  const label = 'Secluded list';
  const isExperimental = experimentalOn(store.data);
  // A list that is already secluded keeps its switch even while it is the capture list, so that it
  // can be turned off again.
  return [
    // Otherwise, new tasks would be missing on every page from which they are added.
    (secluded || captureList(store.data)?.id !== id) &&
      settingsRow(
        label,
        [
          buildSwitchSelect({
            label,
            on: secluded,
            flip: flip((on) => store.setListSecluded(id, on), secluded),
          }),
          makeDiv(
            'set-hint',
            'Only shown on its own page: not in any view, the Calendar, the Planner, search, widgets, Assistant or AI apps.',
          ),
        ],
        { wide: true },
      ),
    isExperimental &&
      switchRow({
        label: 'Show in Balance',
        on: !offBalance,
        flip: flip((off) => store.setListOffBalance(id, off), offBalance),
      }),
    // A list that is for someday can always be taken out again.
    (isExperimental || someday) &&
      !takesNewTasks(settings) &&
      selectRow('Status', someday ? 'someday' : 'active', statuses, (picked) =>
        store.setListSomeday(id, picked === 'someday'),
      ),
  ];
}

/**
 * A goal gets the name, icon and pin rows, and the folder row where that applies. The description,
 * links, sidebar mode and place rows need a list.
 */
function boardRows(settings: BoardSettings): Rows {
  const { store, board, list } = settings;
  const { kind, id, name } = board;
  const rename = (typed: string) => store.renameBoard(board.kind, board.id, typed);
  // The folder menu appears only at phone width, and only if there is a folder to choose. Both are
  // read when the rows are built.
  const hasFolders = isPhoneWidth() && store.boardFolders.length > 0;
  return [
    settingsRow('Name', recordNameField(name, rename)),
    iconRow(settings),
    hasFolders && settingsRow('Folder', boardFolderSelect(store, board)),
    descriptionRow(settings),
    list && settingsRow('Linked to', linkChips(store, { kind: 'list', id }, 'Link to this list')),
    list &&
      selectRow('In the sidebar', boardShowMode(store.data, board), showModes, (mode) =>
        store.setBoardShow(id, kind, mode),
      ),
    settingsRow('Pin in Links', renderPinSelect(store, kind, id)),
    ...listPlaceRows(settings),
  ];
}

const linkedLooks = [
  { id: 'small', label: 'Small' },
  { id: 'large', label: 'Large' },
  { id: 'hidden', label: 'Hidden' },
] as const;

const columnWidths = [
  { id: 'fit', label: 'Fit to the screen' },
  { id: 'scroll', label: 'Fixed width, scroll sideways' },
] as const;

/**
 * The three menus need a list, while the arrange and filter rows depend only on what the page
 * passed in. A goal on a page without either control gets an empty pane.
 */
function layoutRows({ store, list, arrangeButton, layoutActions }: BoardSettings): Rows {
  // Each menu passes only the key it changes, such as { width: 'scroll' }.
  const look = (changes: Record<string, string>) => {
    if (list) store.setListLook(list.id, changes);
  };
  const menus = list && [
    selectRow('View', listShapeOf(store, list.id), listShapeChoices, (shape) =>
      store.setListShape(list.id, shape),
    ),
    selectRow('Linked row', linkedLookOf(store, list.id), linkedLooks, (linked) => look({ linked })),
    selectRow('Column width', listWidthOf(store, list.id), columnWidths, (width) => look({ width })),
  ];
  return [
    ...(menus ?? []),
    arrangeButton &&
      settingsRow('Arrange', arrangeButton, { blurb: 'Move, add and remove blocks on this list.' }),
    layoutActions &&
      settingsRow('Filter', layoutActions, {
        blurb: 'Narrow this list with a filter, or put the built-in layout back.',
      }),
  ];
}

/** The settings of a goal, with a heading for each group. */
function goalRows({ store, goal }: BoardSettings): Rows {
  // No goal, or no registered sections, gives no rows.
  const rows = (goal && boardPieces.goalSettingsSections?.(store, goal)) ?? [];
  // A heading is added wherever the group differs from that of the row before. Groups A, A, B give
  // headings before the first and third rows, but A, B, A would give three, so rows of one group
  // must come next to each other. The first row is compared with undefined.
  return rows.flatMap(({ group, label, control, blurb, wide }, index) => [
    group !== rows[index - 1]?.group && configSectionHead(group),
    settingsRow(label, control, { blurb, wide }),
  ]);
}

/**
 * Serves both the fixed pane of a list and the feature pane of a goal. Without a registered
 * control the body holds one undefined entry.
 */
function googleTasksRows({ store, board }: BoardSettings): Rows {
  const control = boardPieces.gtasksLinkControl?.(store, board.kind, board.id);
  return [control && settingsRow('Sync with Google Tasks list', control, { wide: true })];
}

/** The panes for the features that a goal has. */
function featurePanes(settings: BoardSettings): SidePane[] {
  // The rows are wrapped in functions so that only the panes of features that are switched on get
  // built. The keys must match the pane ids in listFeatures; a pane without an entry here appears
  // with an empty body.
  const { store, board, record } = settings;
  const on = store.boardFeatures(board.kind, board.id);
  const rows: Readonly<Record<string, () => Rows>> = {
    goal: () => goalRows(settings),
    gtasks: () => googleTasksRows(settings),
    calendar: () => [hasScreen('calendar') && boardCalendarRow(store, board, record)],
  };
  // A feature yields a pane only if it defines one and the board has it on. The empty array makes
  // flatMap drop the others.
  return listFeatures.flatMap(({ id, pane }) =>
    pane && on.has(id) ? { id: pane.id, label: pane.label, body: rows[pane.id]?.() ?? [] } : [],
  );
}

/**
 * Lists never get these rows, and other boards get them only with experimental features on.
 */
function assistantRows({ store, board, goal }: BoardSettings): Rows {
  const { kind, id } = board;
  if (kind === 'list' || !experimentalOn(store.data)) return [];
  const checkIn = settingsRow('Check-in', boardPieces.checkInControl(store, kind, id), {
    wide: true,
    blurb: 'When Assistant should come back to you about this.',
  });
  // The remaining rows read and change the goal itself, so a board without one stops at the
  // check-in.
  if (!goal) return [checkIn];
  const talk = () => {
    const button = makeButton(
      'mini-btn',
      () => boardPieces.talkItOver('goal', boardTitleOf(store.data, id)),
      'Talk to Assistant',
    );
    button.title = 'Talk this goal through with Assistant';
    return button;
  };
  const note = (context: string) =>
    store.batch('Changed the note', () => store.updateGoal(goal.id, { context }));
  return [
    checkIn,
    settingsRow(
      'What should Assistant know?',
      renameableLabel(goal.context ?? '', 'set-text', note, 'Anything it should know…'),
      {
        wide: true,
        blurb:
          'Standing background — the facts it should have before it says anything. Assistant adds to this from your conversations too.',
      },
    ),
    settingsRow('Talk it over', talk(), { blurb: 'Opens Assistant with this list as the subject.' }),
  ];
}

/**
 * Both buttons make a copy through the same store call and differ only in whether tasks come
 * along.
 */
function duplicateRow({ store, list, go }: BoardSettings): HTMLElement | undefined {
  if (!list) return undefined;
  const copyButton = (label: string, title: string, tasks: boolean) => {
    const copy = () => {
      const made = store.duplicateList(list.id, { tasks });
      // Opens the copy only if the store returned an id for it; otherwise the page stays where it
      // is.
      if (made) go('list', made);
    };
    const button = makeButton('mini-btn', copy, label);
    button.title = title;
    return button;
  };
  return settingsRow(
    'Duplicate',
    makeDiv(
      'set-buttons',
      copyButton('The shape', 'Its columns, icon and color. Nothing in it.', false),
      copyButton('Everything', 'Its columns and open tasks. Dates and history are not copied.', true),
    ),
    { blurb: 'A list like this one, ready to fill — or this one again.' },
  );
}

/**
 * The row is left out if there is no goal or no registered verbs. The callback handed to the verbs
 * leads to the goals page. The explanation is shown only for the category 'goal', since it speaks
 * of achieving and of Someday.
 */
function goalVerbsRow({ store, goal, go }: BoardSettings): HTMLElement | undefined {
  const verbs = goal && boardPieces.renderGoalVerbs?.(store, goal, () => go('goals'));
  return (
    verbs &&
    settingsRow(`This ${goalKindLabel(goal).toLowerCase()}`, verbs, {
      blurb:
        goalCategory(goal) === 'goal'
          ? 'Move it to Someday, mark it achieved, or delete it. Deleting keeps its tasks — they move to the nearest home.'
          : undefined,
    })
  );
}

function deleteRow({ store, list, go }: BoardSettings): HTMLElement | undefined {
  if (!list) return undefined;
  // A text means that the deletion was refused: it is shown and the page stays open. With null or
  // undefined the list is gone, so the page it was on is left before undo is offered.
  const done = (refusal: string | null | undefined) => {
    if (refusal) {
      showLightToast(refusal, refusalMs);
      return;
    }
    go('today');
    undoToast(store, 'Deleted');
  };
  const remove = () => confirmDeleteList(store, list.id, done);
  return settingsRow('Delete this list', makeButton('mini-btn is-danger', remove, 'Delete list'));
}

/**
 * The archive row is missing for a board that is already archived and for a list that receives new
 * tasks. Duplicate and delete apply to lists only; a goal is deleted through its own verbs.
 */
function manageRows(settings: BoardSettings): Rows {
  const { store, board, record, go } = settings;
  // Leaves for Today right after archiving, instead of staying on a board that was just put away.
  const archive = () => {
    store.archiveBoard(board.kind, board.id);
    go('today');
  };
  return [
    duplicateRow(settings),
    goalVerbsRow(settings),
    !record.archivedAt &&
      !takesNewTasks(settings) &&
      settingsRow(
        'Archive',
        confirmButton({
          label: 'Archive it',
          confirm: 'Put it away',
          title: 'Nothing is deleted. The list moves to Archived.',
          onConfirm: archive,
          className: 'mini-btn',
          key: `archive:${board.id}`,
        }),
        {
          blurb:
            'Out of the sidebar and out of Today. Everything is kept, and it comes back from the Archived section at the foot of the sidebar.',
        },
      ),
    deleteRow(settings),
  ];
}

/** The panes with all settings of a goal or list. */
export function boardSettingsPanes(page: PageSettings, board: BoardIdentity): SidePane[] {
  // Goals and lists are kept in separate collections, so the id is looked up only in the one that
  // fits the kind. A board without a record gets no panes at all.
  const { store, go } = page;
  const { data } = store;
  const { kind, id, name } = board;
  const record = boardRecord(data, board);
  if (!record) return [];
  const list = kind === 'list' ? recordById(data.lists, id) : undefined;
  const goal = kind === 'goal' ? recordById(data.goals, id) : undefined;
  const settings: BoardSettings = { ...page, board, record, list, goal };
  // Only goals have these threads; for a list the pane's body holds undefined. Access is passed as
  // a function, so it is worked out when the thread pane asks for it.
  const talk = (which: 'comments' | 'history') =>
    goal &&
    threadPane(which, () => threadAccess(store, 'goal', id), { names: mentionNames(store, 'goal', id) });
  // Opens the board that the goal turned into. The name, kind and id in the toast are still those
  // from before the change, so its callback leads back to the goal's own page.
  const becomes = (next: BoardRef) => {
    go(next.kind, next.id);
    undoToast(store, `${name} is a list now`, () => go(kind, id));
  };

  return [
    // The settings that only goals have are in a pane named "Goal", which screen readers must tell from this one.
    { id: 'board', label: goal ? 'General' : 'List', body: boardRows(settings) },
    {
      id: 'defaults',
      label: 'New tasks',
      body: [...newTaskRows(store, board), ...schedulingRows(store, board, record)],
    },
    { id: 'layout', label: 'Layout', body: layoutRows(settings) },
    {
      id: 'sharing',
      label: 'Sharing',
      body: [boardPieces.shareSettingsPane?.(store, { kind, id, name })],
    },
    {
      id: 'features',
      label: 'Features',
      body: [goal && featuresRow(store, board, becomes)],
    },
    ...(list
      ? [{ id: 'gtasks', label: 'Google Tasks', body: googleTasksRows(settings) }]
      : featurePanes(settings)),
    { id: 'coach', label: 'Assistant', body: assistantRows(settings) },
    { id: 'manage', label: 'Manage', body: manageRows(settings) },
    { id: 'comments', label: 'Comments', body: [talk('comments')] },
    { id: 'history', label: 'History', body: [talk('history')] },
  ];
}
