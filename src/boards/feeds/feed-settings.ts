import { groupSortLabel, openGroupSort } from '#boards/group-sort/group-sort.ts';
import { buildCheckList } from '#foundation/ui/choices.ts';
import { makeButton } from '#foundation/ui/element.ts';
import {
  configNote,
  configSectionHead,
  numberField,
  selectRow,
  switchRow,
} from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { renderNestedRulesEditor } from '#pages/rules/nested-rules-editor.ts';
import { cardFieldsPane } from '#pages/settings/card-rows.ts';
import { doneTasksFields } from '#pages/settings/done-task-rows.ts';
import { pullsFrom } from '#plan/feeds/feed.ts';
import { type FeedKind, feedKindLabels } from '#plan/feeds/feed-item.ts';
import {
  canSplitColumns,
  type FeedSource,
  type FeedSpec,
  feedGroupsFor,
  pullFromOptions,
  repairFeedSpec,
  splitsAmong,
} from '#plan/feeds/feed-spec.ts';
import { visionCardDefaults, visionCardFields } from '#plan/pages/display-options.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import { editFeed, type FeedEditing } from './feed-editing.ts';
import { feedGroupSortModel, feedShapes } from './feed-group-sort.ts';

/** Says which stored settings of a box contradicted each other and were replaced. */
function repairNote(spec: FeedSpec, stored: unknown): HTMLElement | undefined {
  const { group = spec.group, sort = spec.sort } = (stored ?? {}) as Partial<FeedSpec>;
  const { changed } = repairFeedSpec({ ...spec, group, sort });
  return changed.length > 0
    ? configNote(`Because of what this feed pulls, ${changed.join(' and ')}.`)
    : undefined;
}

function kindRows({ spec, change }: FeedEditing): HTMLElement[] {
  return (Object.keys(feedKindLabels) as FeedKind[]).map((kind) => {
    const isOn = spec.kinds.includes(kind);
    const flip = () =>
      change(({ kinds }) => ({
        kinds: [...kinds.filter((other) => other !== kind), ...(isOn ? [] : [kind])],
      }));
    // Without any kind, the box would show nothing.
    return switchRow({
      label: feedKindLabels[kind],
      on: isOn,
      flip,
      disabled: isOn && spec.kinds.length === 1,
    });
  });
}

function sourceRows({ spec, change }: FeedEditing): HTMLElement[] {
  const isOn = (source: FeedSource) => pullsFrom(spec, source);
  const on = pullFromOptions.filter(({ id }) => isOn(id));
  return pullFromOptions.map(({ id, label, hint }) => {
    const flip = () => change(({ pullFrom }) => ({ pullFrom: { ...pullFrom, [id]: !isOn(id) } }));
    return switchRow({ label, on: isOn(id), title: hint, flip, disabled: isOn(id) && on.length === 1 });
  });
}

/** The button that opens the Group & Sort editor of the box. Its text is the current choice. */
function groupSortRow({ store }: BlockSettingsContext, editing: FeedEditing): HTMLElement {
  const model = () => feedGroupSortModel(store, editing);
  const { groups, group, sorts, sort } = model();
  const labels = [
    groups.find(({ id }) => id === group && id !== 'none'),
    sorts.find(({ id }) => id === sort),
  ];
  const button = makeButton(
    'mini-btn',
    () => openGroupSort(button, model),
    labels.flatMap((choice) => choice?.label ?? []).join(' · ') || groupSortLabel(),
  );
  return settingsRow(groupSortLabel(), button);
}

function splitRow({ store }: BlockSettingsContext, { spec, change }: FeedEditing): HTMLElement | undefined {
  if (!canSplitColumns(spec)) return undefined;
  const splits = splitsAmong(visibleFieldOptions(store.data, feedGroupsFor(spec.kinds)), spec.group);
  const choices = [{ id: 'none', label: 'Nothing', hint: 'Each column is one list.' }, ...splits];
  return selectRow('Split columns by', spec.split ?? 'none', choices, (id) =>
    change({ split: id === 'none' ? undefined : id }),
  );
}

function limitRow({ spec, change }: FeedEditing): HTMLElement {
  const field = numberField(
    'Limit',
    spec.limit > 0 ? spec.limit : '',
    { min: 0, max: 500, empty: 0 },
    (limit) => change({ limit }),
  );
  field.placeholder = 'No limit';
  return settingsRow('Limit', field);
}

function goalCardRows({ spec, change }: FeedEditing): HTMLElement[] {
  if (!spec.kinds.includes('vision')) return [];
  const shown = { ...visionCardDefaults, ...spec.card };
  const picked = visionCardFields.map(({ id }) => id).filter((id) => shown[id]);
  const chips = buildCheckList('Cards show', visionCardFields, picked, (ids) =>
    change({ card: Object.fromEntries(visionCardFields.map(({ id }) => [id, ids.includes(id)])) }),
  );
  return [configSectionHead('Vision and goal cards'), settingsRow('Cards show', chips, { wide: true })];
}

/** The settings of a Feed Box. */
export function feedSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write, saveConfig } = context;
  const { feed, showRule } = block.config;
  const editing = editFeed(store, block, write);
  const { spec, change } = editing;
  const rules = renderNestedRulesEditor({
    data: store.data,
    rules: spec.rules,
    kinds: spec.kinds,
    // The rules editor already shows the change, and the person may still be typing in it, so nothing is redrawn.
    onChange: (changed) => editFeed(store, block, saveConfig).change({ rules: changed }),
  });
  return {
    content: [
      repairNote(spec, feed),
      configSectionHead('Layout'),
      groupSortRow(context, editing),
      splitRow(context, editing),
      selectRow('Shape', spec.shape, feedShapes, (shape) => change({ shape })),
      limitRow(editing),
      configSectionHead('Done tasks'),
      doneTasksFields(context),
      goalCardRows(editing),
    ],
    filters: [
      configSectionHead('Shows'),
      kindRows(editing),
      configSectionHead('Pull from'),
      sourceRows(editing),
      switchRow({
        label: 'Include archived lists',
        on: spec.putAway === true,
        title: 'Include archived and finished lists.',
        flip: () => change({ putAway: spec.putAway ? undefined : true }),
      }),
      configSectionHead('Rules'),
      switchRow({
        label: 'Filter bar',
        on: showRule === true,
        flip: () => write({ showRule: showRule !== true }),
      }),
      settingsRow('Only items where', rules, { wide: true }),
    ],
    cards: cardFieldsPane(context, spec.kinds),
  };
}
