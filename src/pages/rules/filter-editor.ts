/*
 * Draws the editor of a lens, a set of facets that tasks are matched against, as rows of chips,
 * menus and fields. `renderLensEditor` wraps the plan and the drawn lens in a `LensEdit`, which
 * the row builders share. A row reads its value from the drawn lens and reports a press as changes
 * to facets. These go to `onChange` as a function on the stored spec, and the owner must then draw
 * the editor again for the result to be seen. A facet that is no longer used is removed instead of
 * being stored empty.
 */
import { plural } from '#foundation/text.ts';
import './rules-editor.css';
import './filter-editor.css';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import type { DayRange, TaskLens } from '#plan/document/rule-types.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { describeFilter } from '#plan/rules/filter-words.ts';
import { type FilterFacet, sizeBuckets, taskFilterTest } from '#plan/rules/task-filter.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import { impactEnabled, impactLevels } from '#plan/tasks/impact.ts';
import { quadrantIds, quadrantLabels } from '#plan/tasks/quadrants.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { ruleChips } from './rule-chips.ts';
import { buildRuleSelect } from './rule-select.ts';

/** A lens, and how the matching tasks are grouped and sorted. */
export interface LensSpec {
  lens: TaskLens;
  /**
   * When the group or the sort is missing, the menus show `none` and `manual`.
   */
  group?: string | undefined;
  sort?: string | undefined;
}

/** What the editor of a lens works on. */
export interface LensEditorOptions {
  store: PlanStore;
  spec: LensSpec;
  /** Called with a change to be made to the lens as it is stored now, which may be newer than the drawn one. */
  onChange: (change: (stored: LensSpec) => LensSpec) => void;
  /** Hides the settings for grouping and sorting. */
  hideOrder?: boolean;
  /** The only facets to offer, for a lens on something else than tasks. */
  facets?: readonly FilterFacet[];
}

interface Choice {
  id: string;
  label: string;
}

/** The facets whose value is a list of ids. */
type ListFacet = {
  /**
   * Maps each facet to its own name if its value is a list, or else to `never`, which vanishes
   * from the union. So `pillars` stays, while `text`, a single string, drops out. This lets
   * `chips` treat the value of a facet as a list of ids without checking.
   */
  [Facet in FilterFacet]: TaskLens[Facet] extends string[] | undefined ? Facet : never;
}[FilterFacet];

interface ChipsRow {
  facet: ListFacet;
  label: string;
  /**
   * Worked out from the plan at each drawing. An empty result hides the row.
   */
  choices: (plan: PlanDocument) => readonly Choice[];
  /** An old facet can be removed from a lens, but no longer added. */
  isOlder?: boolean;
}

/**
 * Kept apart from the other rows of chips because it is drawn first, above the boards and the
 * date.
 */
const pillarRow: ChipsRow = {
  facet: 'pillars',
  label: 'Pillar',
  choices: (plan) =>
    sortedPillars(plan)
      .filter(({ system }) => !system)
      .map(({ id, name }) => ({ id, label: name })),
};

const chipsRows: readonly ChipsRow[] = [
  {
    facet: 'statuses',
    label: 'Status',
    choices: () => [
      { id: 'open', label: 'Open' },
      { id: 'done', label: 'Done' },
    ],
  },
  {
    facet: 'priorities',
    label: 'Impact',
    // While impact is turned off there are no choices, so the row disappears even if the lens
    // still has priorities.
    choices: (plan) => (impactEnabled(plan) ? impactLevels : []),
  },
  { facet: 'sizes', label: 'Duration', choices: () => sizeBuckets, isOlder: true },
  {
    facet: 'kinds',
    label: 'Kind',
    choices: () => [
      { id: 'action', label: 'Action' },
      { id: 'waiting', label: 'Waiting' },
    ],
    isOlder: true,
  },
  {
    facet: 'contexts',
    label: 'Where',
    choices: () => [
      { id: 'work', label: 'Work' },
      { id: 'personal', label: 'Personal' },
      { id: 'anytime', label: 'Anytime' },
    ],
    isOlder: true,
  },
  {
    facet: 'roles',
    label: 'Upkeep or advancing',
    choices: () => [
      { id: 'advancing', label: 'Advancing a goal' },
      { id: 'upkeep', label: 'Upkeep' },
      { id: 'unsorted', label: 'Not filed' },
    ],
    isOlder: true,
  },
  {
    facet: 'quadrants',
    label: 'Urgent / important',
    choices: () => quadrantIds.map((id) => ({ id, label: quadrantLabels[id] })),
    isOlder: true,
  },
];

/**
 * Most of these ids are stored as the value of `due`. Two are not: `any` removes the facet, and
 * `range` is stored as an object with two ends.
 */
const dateChoices: readonly Choice[] = [
  { id: 'any', label: 'Any date' },
  { id: 'overdue', label: 'Before today' },
  { id: 'todayOrBefore', label: 'Today or before' },
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
  { id: 'afterToday', label: 'After today' },
  { id: 'next7', label: 'In the next 7 days' },
  { id: 'week', label: 'This week' },
  { id: 'nextWeek', label: 'Next week' },
  { id: 'month', label: 'This month' },
  { id: 'dated', label: 'Has a date' },
  { id: 'undated', label: 'No date' },
  { id: 'range', label: 'Between two dates…' },
];

const groupChoices: readonly Choice[] = [
  { id: 'none', label: 'No grouping' },
  { id: 'day', label: 'By day' },
  { id: 'pillar', label: 'By pillar' },
  { id: 'goal', label: 'By goal' },
  { id: 'list', label: 'By list' },
];

const sortChoices: readonly Choice[] = [
  { id: 'manual', label: 'Custom' },
  { id: 'due', label: 'Day' },
  { id: 'size', label: 'Duration' },
  { id: 'added', label: 'Oldest first' },
  { id: 'title', label: 'A–Z' },
  { id: 'priority', label: 'Impact' },
  { id: 'pillar', label: 'Pillar' },
  { id: 'goal', label: 'Goal' },
];

/**
 * The literal types let `lens[facet]` be read as a boolean or undefined.
 */
const flags = [
  { facet: 'shortlisted', label: 'On today’s shortlist' },
  { facet: 'repeating', label: 'Repeating' },
  { facet: 'fromCoach', label: 'From Assistant' },
] as const;

/** A lens that is being edited. */
interface LensEdit {
  plan: PlanDocument;
  /**
   * The lens as it was drawn. It decides what the rows show, while changes are applied to the
   * stored lens.
   */
  lens: TaskLens;
  /** Changes facets. Undefined removes a facet. */
  change: (changes: Changes<TaskLens>) => void;
  /** Whether a facet can be chosen. */
  offers: (facet: FilterFacet) => boolean;
}

/**
 * Turns an empty list into undefined, so that unchoosing the last chip removes the facet.
 * Otherwise the lens would still count as filtered, and the button that clears it would stay.
 */
const orNone = (ids: string[]): string[] | undefined => (ids.length > 0 ? ids : undefined);

/** The button that inverts a row, so that the lens leaves out what the row names. */
function notSwitch(facet: FilterFacet, { lens, change }: LensEdit): HTMLElement {
  const { except = [] } = lens;
  const isOn = except.includes(facet);
  // Worked out when the row is drawn. With `except` at `['pillars']`, pressing “not” on the pillar
  // row leaves an empty list, and `except` itself is removed.
  const next = orNone(isOn ? except.filter((each) => each !== facet) : [...except, facet]);
  const button = buildElement(
    'button',
    {
      class: isOn ? 'lens-not on' : 'lens-not',
      type: 'button',
      'aria-pressed': String(isOn),
      title: isOn ? 'Currently excluding these' : 'Invert this row — match everything except these',
      // The change redraws the editor, and the summary above may grow or shrink. This keeps the
      // pressed control where it was on the screen. `button` can be used here because the handler
      // runs after it was assigned.
      onClick: () => keepUnderPointer(button, () => change({ except: next })),
    },
    'not',
  );
  return button;
}

/**
 * The group carries the label as its accessible name, which tells apart the “not” buttons of
 * different rows. Rows that can't be inverted pass undefined for `invert`.
 */
function row(label: string, invert: Child, ...control: Child[]): HTMLElement {
  return buildElement(
    'div',
    { class: 'lens-row', role: 'group', 'aria-label': label },
    makeDiv('lens-head', makeSpan('lens-label', label), invert),
    makeDiv('lens-control wrap-row', control),
  );
}

function chips({ facet, label, choices, isOlder }: ChipsRow, edit: LensEdit): HTMLElement | undefined {
  const picked = edit.lens[facet] ?? [];
  const offered = choices(edit.plan);
  // An older facet is drawn while it has chosen ids. A lens with `contexts` at `['work']` shows
  // its row, and after that chip is removed the next drawing leaves the row out.
  if (!edit.offers(facet) || offered.length === 0 || (isOlder && picked.length === 0)) return undefined;
  return row(
    label,
    notSwitch(facet, edit),
    ruleChips(offered, picked, (ids) => edit.change({ [facet]: orNone(ids) })),
  );
}

const facetOfBoard = { goal: 'goals', project: 'projects', list: 'lists' } as const;

/**
 * Shows goals, projects and lists as one row of chips, although the lens stores them in three
 * facets. The ids are merged for drawing and sorted back by the kind of their board after a press.
 */
function boardChips({ plan, lens, change, offers }: LensEdit): HTMLElement | undefined {
  const boards = listBoards(plan).filter(({ kind }) => offers(facetOfBoard[kind]));
  if (boards.length === 0) return undefined;
  const picked = [lens.goals, lens.projects, lens.lists].flatMap((ids) => ids ?? []);
  const choices = boards.map(({ id, name }) => ({ id, label: name }));
  return row(
    offers('lists') ? 'List' : 'Goal',
    undefined,
    ruleChips(choices, picked, (ids) => {
      // Starting with all three undefined removes a facet whose last board was unchosen. With
      // `g-sail` chosen, pressing Inbox gives `goals: ['g-sail']` and `lists: ['l-inbox']`, while
      // `projects` stays removed.
      const changes: Changes<TaskLens> = { goals: undefined, projects: undefined, lists: undefined };
      for (const { id, kind } of boards) {
        const facet = facetOfBoard[kind];
        // Going through the boards instead of the ids drops ids that have no board here, and
        // stores the others in the order of the boards.
        if (ids.includes(id)) changes[facet] = [...(changes[facet] ?? []), id];
      }
      // One call for the three facets, so that the owner stores and draws once.
      change(changes);
    }),
  );
}

function dateRow(edit: LensEdit): HTMLElement {
  const { due } = edit.lens;
  const { change } = edit;
  // `due` is either a word such as `today` or an object with two ends. The two day fields appear
  // for the object alone.
  const range: DayRange | undefined = typeof due === 'object' ? due : undefined;
  const day = (end: 'from' | 'to', name: string) =>
    buildElement('input', {
      class: 'cmp-input',
      type: 'date',
      value: range?.[end] ?? '',
      'aria-label': name,
      // The other end is copied from the drawn range. An emptied field gives an empty string,
      // which is stored as null and leaves the range open at that end.
      onChange: ({ currentTarget }) =>
        change({ due: { ...range, [end]: (currentTarget as HTMLInputElement).value || null } }),
    });
  // A new range starts open at both ends. Storing the object is what makes the day fields appear
  // at the next drawing.
  const select = buildRuleSelect('Date', dateChoices, range ? 'range' : String(due ?? 'any'), (id) =>
    change({ due: id === 'any' ? undefined : id === 'range' ? { from: null, to: null } : id }),
  );
  return row(
    'Date',
    notSwitch('due', edit),
    select,
    range && makeDiv('lens-range', day('from', 'From'), 'to', day('to', 'To')),
  );
}

function flagSwitches({ lens, change, offers }: LensEdit): HTMLElement {
  const says = (value: boolean | undefined) => (value === undefined ? 'either' : value ? 'yes' : 'no');
  // The cycle is undefined, true, false and undefined again. False has to stay apart from
  // undefined: it asks for tasks without the flag, while undefined removes the facet.
  const next = (value: boolean | undefined) => (value === undefined ? true : value ? false : undefined);
  return row(
    'Show',
    undefined,
    flags
      .filter(({ facet }) => offers(facet))
      .map(({ facet, label }) => {
        // Compared with undefined below, because a flag set to false also filters and must look
        // switched on.
        const value = lens[facet];
        const button = makeButton(
          value === undefined ? 'mini-btn is-round' : 'mini-btn is-round on',
          () => keepUnderPointer(button, () => change({ [facet]: next(value) })),
          label,
          makeSpan('lens-flag-value', says(value)),
        );
        button.title = 'Click to cycle: either → yes → no';
        return button;
      }),
  );
}

function wordsRow(edit: LensEdit): HTMLElement {
  return row(
    'Keywords',
    notSwitch('text', edit),
    buildElement('input', {
      class: 'cmp-input lens-words',
      type: 'search',
      value: edit.lens.text ?? '',
      placeholder: 'Words in the title',
      'aria-label': 'Words in the title',
      // The change event comes when the entry is finished, not at each key, so the redraw doesn't
      // interrupt typing. Words that are only spaces are trimmed to nothing and remove the facet.
      onChange: ({ currentTarget }) =>
        edit.change({ text: (currentTarget as HTMLInputElement).value.trim() || undefined }),
    }),
  );
}

/** Describes the lens in words, and says how many tasks match it now. */
function summary({ plan, lens }: LensEdit): Child[] {
  // The test is built once for the lens and then applied to each task of the plan, whether open or
  // done.
  const count = plan.tasks.filter(taskFilterTest(plan, lens)).length;
  return [
    makeDiv(
      'lens-summary',
      buildElement('p', { class: 'rules-say' }, describeFilter(plan, lens)),
      makeSpan(count ? 'lens-count' : 'lens-count is-none', plural(count, 'task')),
    ),
    count === 0 &&
      makeDiv(
        'lens-warning',
        'Nothing matches this right now. That may be the answer you want — or one chip too many.',
      ),
  ];
}

/** The settings for how matching tasks are grouped and sorted. */
function orderRows(
  { plan }: LensEdit,
  { group = 'none', sort = 'manual' }: LensSpec,
  change: (order: Partial<LensSpec>) => void,
): Child[] {
  // Both menus offer the choices that `visibleFieldOptions` leaves for this plan, so sorting by
  // impact is missing while impact is turned off.
  const menu = (label: string, choices: readonly Choice[], value: string, pick: (id: string) => void) => {
    const select = buildRuleSelect(label, visibleFieldOptions(plan, choices), value, pick);
    return row(label, undefined, select);
  };
  return [
    buildElement('hr', { class: 'lens-line' }),
    menu('Group by', groupChoices, group, (id) => change({ group: id })),
    menu('Sort by', sortChoices, sort, (id) => change({ sort: id })),
  ];
}

/**
 * Edits a lens by chips. The editor has no state of its own: after a change it must be drawn again from the new lens.
 */
export function renderLensEditor({
  store,
  spec,
  onChange,
  hideOrder,
  facets,
}: LensEditorOptions): HTMLElement {
  const edit: LensEdit = {
    plan: store.data,
    lens: spec.lens,
    // Passes on a function instead of a finished lens. If the stored lens has changed since the
    // drawing, facets that this change doesn't name keep their newer values.
    change: (changes) =>
      onChange((stored) => {
        // A copy, so that the stored lens isn't altered in place. Group and sort are carried over
        // by the spread below.
        const lens = { ...stored.lens };
        assignChanges(lens, changes);
        return { ...stored, lens };
      }),
    // Without a list of facets, all of them are offered.
    offers: (facet) => !facets || facets.includes(facet),
  };
  // A condition that isn't met leaves its part out. The summary counts tasks, so it is left out
  // when `facets` is given for a lens on something else. The button at the end appears as soon as
  // the lens has a key, and it empties the lens but keeps the grouping and sorting.
  return makeDiv(
    'lens-editor',
    !facets && summary(edit),
    chips(pillarRow, edit),
    boardChips(edit),
    dateRow(edit),
    chipsRows.map((each) => chips(each, edit)),
    flagSwitches(edit),
    wordsRow(edit),
    !hideOrder && orderRows(edit, spec, (order) => onChange((stored) => ({ ...stored, ...order }))),
    Object.keys(spec.lens).length > 0 &&
      makeButton(
        'text-btn is-adder rule-add lens-clear',
        () => onChange((stored) => ({ ...stored, lens: {} })),
        'Clear every filter',
      ),
  );
}
