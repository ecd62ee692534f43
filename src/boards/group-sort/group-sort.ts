import './group-sort.css';
import { closeAnchoredPop, openAnchoredPop, openPopSheet } from '#boards/anchored-pop.ts';
import { drawAskedColumn } from '#boards/board-column.ts';
import { optionButtons } from '#boards/option-buttons.ts';
import { Signal } from '#foundation/signals.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { effect } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { renderColumnsSection } from './columns-section.ts';
import type { GroupSortChoice, GroupSortModel } from './group-sort-model.ts';

/** The label of all buttons that open the editor. */
export function groupSortLabel(): string {
  return 'Group & Sort';
}

/** A section of the editor, for one aspect of the layout. */
interface Section {
  id: string;
  tab?: string;
  icon?: (model: GroupSortModel) => IconName;
  isShown: (model: GroupSortModel, onPhone: boolean) => boolean;
  choices: (model: GroupSortModel) => readonly GroupSortChoice[] | undefined;
  current: (model: GroupSortModel) => string | undefined;
  choose: (model: GroupSortModel, id: string) => void;
}

const groupBy = 'Group by';

const groupSortSections: readonly Section[] = [
  {
    id: 'Show as',
    icon: () => 'arrange',
    isShown: ({ shows, setShow }) => shows !== undefined && setShow !== undefined,
    choices: ({ shows }) => shows,
    current: ({ show }) => show,
    choose: ({ setShow }, id) => setShow?.(id),
  },
  {
    id: groupBy,
    icon: ({ show }) => (show === 'list' ? 'rows' : 'columns'),
    isShown: ({ groups }) => groups.length > 0,
    choices: ({ groups }) => groups,
    current: ({ group }) => group,
    choose: ({ setGroup }, id) => setGroup(id),
  },
  {
    id: 'Split by',
    icon: () => 'week',
    isShown: ({ splits, setSplit }) => Boolean(splits?.length) && setSplit !== undefined,
    choices: ({ splits }) => splits,
    current: ({ split = 'none' }) => split,
    choose: ({ setSplit }, id) => setSplit?.(id),
  },
  {
    id: 'Swimlanes',
    icon: () => 'swimlanes',
    isShown: ({ show, lanes, setLane }, onPhone) =>
      !onPhone && show === 'swimlanes' && lanes !== undefined && setLane !== undefined,
    choices: ({ lanes }) => lanes,
    current: ({ lane }) => lane,
    choose: ({ setLane }, id) => setLane?.(id),
  },
  {
    id: 'Sort by',
    icon: () => 'sort',
    isShown: () => true,
    choices: ({ sorts }) => sorts,
    current: ({ sort }) => sort,
    choose: ({ setSort }, id) => setSort(id),
  },
  {
    id: 'Priority Pin first',
    tab: 'Pin first',
    isShown: ({ pinFirst }) => pinFirst !== undefined,
    choices: () => [
      { id: 'yes', label: 'Yes' },
      { id: 'no', label: 'No' },
    ],
    current: ({ pinFirst }) => (pinFirst ? 'yes' : 'no'),
    choose: ({ setPinFirst }, id) => setPinFirst?.(id === 'yes'),
  },
];

const shapeIcons: Readonly<Record<string, IconName>> = {
  list: 'rows',
  kanban: 'columns',
  strip: 'columns',
  swimlanes: 'swimlanes',
  gallery: 'blocks',
  wall: 'blocks',
};

const headOf = ({ id }: Section, { columns }: GroupSortModel): string =>
  id === groupBy && columns ? `${columns.word}s` : id;

// The section that was open last, which is opened again the next time.
const groupSortTab = new Signal('Show as');
const groupSortAddOpen = new Signal<'custom' | 'smart' | undefined>(undefined);

function groupSortOptions(section: Section, model: GroupSortModel): HTMLElement {
  const { columns } = model;
  if (section.id === groupBy && columns) {
    const run = (action: () => void) => {
      groupSortAddOpen.value = undefined;
      action();
    };
    const isAdding = groupSortAddOpen.value === 'smart';
    return renderColumnsSection(columns, {
      isAdding,
      wantsCustom: groupSortAddOpen.value === 'custom',
      toggleAdding: () => {
        groupSortAddOpen.value = isAdding ? undefined : 'smart';
      },
      run,
      closeAndRun: (action) => {
        closeAnchoredPop();
        run(action);
        drawAskedColumn();
      },
    });
  }
  const isShape = section.id === 'Show as';
  const choices = (section.choices(model) ?? []).map(({ id, label }) => {
    const icon = isShape ? shapeIcons[id] : undefined;
    return { id, label, icon: icon && buildIcon(iconPaths[icon], 14) };
  });
  return optionButtons(section.id, choices, section.current(model), (id) => section.choose(model, id));
}

function groupSortFoot({ ordered, resetOrder, reset }: GroupSortModel, close?: () => void): HTMLElement {
  const order = ordered && resetOrder && makeButton('mini-btn', resetOrder, 'Reset order');
  if (order) order.title = 'Put the groups and swimlanes back in their natural order';
  return makeDiv(
    'pop-foot',
    order,
    makeButton('mini-btn', reset, 'Reset'),
    close && makeButton('mini-btn is-main', close, 'Close'),
  );
}

const shownSections = (model: GroupSortModel, onPhone: boolean) =>
  groupSortSections.filter((section) => section.isShown(model, onPhone));

function renderGroupSortPopover(box: HTMLElement, model: GroupSortModel): void {
  const sections = shownSections(model, false);
  const grid = makeDiv(
    'group-sort-grid',
    sections.map((section) => {
      const icon = section.icon?.(model);
      const head = headOf(section, model);
      return buildElement(
        'div',
        { class: 'group-sort-part', role: 'group', 'aria-label': head },
        buildElement('h2', { class: 'group-sort-h' }, icon && buildIcon(iconPaths[icon], 13), head),
        groupSortOptions(section, model),
      );
    }),
  );
  grid.style.gridTemplateColumns = sections
    .map(({ id }) => `minmax(0, ${id === groupBy && model.columns ? 1.7 : 1}fr)`)
    .join(' ');
  setChildren(box, grid, groupSortFoot(model));
}

function renderGroupSortSheet(box: HTMLElement, model: GroupSortModel): void {
  const sections = shownSections(model, true);
  const open = sections.find(({ id }) => id === groupSortTab.value) ?? sections[0];
  const tabs = buildSegments(
    groupSortLabel(),
    sections.map((section) => ({ id: section.id, label: section.tab ?? headOf(section, model) })),
    open?.id,
    (id) => {
      groupSortTab.value = id;
    },
    'tablist',
  );
  tabs.classList.add('group-sort-tabs');
  setChildren(
    box,
    buildElement('h2', { class: 'pop-title' }, groupSortLabel()),
    tabs,
    open &&
      buildElement(
        'div',
        { class: 'group-sort-panel', role: 'tabpanel', 'aria-label': headOf(open, model) },
        groupSortOptions(open, model),
      ),
    groupSortFoot(model, closeAnchoredPop),
  );
}

/** Removes swimlanes from the choices, because a phone has no room for them. */
function forPhone(model: GroupSortModel): GroupSortModel {
  return model.shows ? { ...model, shows: model.shows.filter(({ id }) => id !== 'swimlanes') } : model;
}

/**
 * Opens the editor for the layout of a set of items, beside its button or as a sheet on a phone. `getModel` is called
 * again after every change.
 */
export function openGroupSort(
  anchor: HTMLElement | undefined,
  getModel: () => GroupSortModel,
  options: { add?: 'custom' | 'smart' } = {},
): void {
  groupSortAddOpen.value = options.add;
  if (options.add) groupSortTab.value = groupBy;
  const box = makeDiv('group-sort');
  const asSheet = isPhoneWidth() || !anchor;
  effect(box, () => {
    if (asSheet) renderGroupSortSheet(box, forPhone(getModel()));
    else renderGroupSortPopover(box, getModel());
  });
  if (asSheet || !anchor) openPopSheet(box);
  else {
    const model = getModel();
    const width = shownSections(model, false).length * 180 + (model.columns ? 150 : 0);
    openAnchoredPop(anchor, box, Math.max(420, width));
  }
  box.ariaLabel = groupSortLabel();
  box.querySelector<HTMLElement>('.is-wanted')?.focus();
}
