import { durationLabel } from '#foundation/dates.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { captureList } from '#plan/lists/inbox.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { completedKeepChoices, completedSettings, completedSummary } from '#plan/tasks/completed-display.ts';
import { defaultImpactLevel, impactEnabled, impactLevels } from '#plan/tasks/impact.ts';
import { defaultEstimate } from '#plan/tasks/task-length.ts';
import { numberChoices, settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsGroup } from '#settings/settings-groups.ts';
import type { PlanStore } from '#store/plan-store.ts';

const days = [
  { id: 'none', label: 'No date' },
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
] as const;

const usualMinutes = [10, 15, 20, 25, 30, 45, 60, 90, 120];

const dayOf = ({ settings }: PlanDocument) => days.find(({ id }) => id === settings.newTaskDay) ?? days[0];

/** The defaults for new tasks, if their list has none of its own. */
export const newTasksGroup: SettingsGroup = {
  id: 'capture',
  section: 'tasks',
  label: 'New tasks',
  summary: ({ store: { data } }) => `${captureList(data)?.name ?? 'No list'} · ${dayOf(data).label}`,
  body(context) {
    const { store } = context;
    const { data } = store;
    const chosen = captureList(data)?.id;
    // New tasks on a secluded list would be missing on every page from which they are added.
    const lists = listBoards(data)
      .filter(({ kind, id }) => kind === 'list' && (id === chosen || !isListSecluded(data, id)))
      .map(({ id, name }) => ({ id, label: name }));
    const minutes = defaultEstimate(data);
    return settingsCard(
      selectRow('New tasks go to', chosen ?? '', lists, (id) => store.setCaptureBoard(id)),
      selectRow('New task date', dayOf(data).id, days, (newTaskDay) =>
        changeSettings(context, { newTaskDay }),
      ),
      impactEnabled(data) &&
        selectRow(
          'Default impact',
          defaultImpactLevel(data),
          impactLevels.toReversed(),
          (defaultImpact) => changeSettings(context, { defaultImpact }),
          'What a new task starts with. A list can set its own.',
        ),
      selectRow(
        'Default duration',
        String(minutes),
        numberChoices(usualMinutes, minutes, durationLabel),
        (length) => changeSettings(context, { defaultEstimateMin: Number(length) }),
      ),
    );
  },
};

/** What the rows of tasks show, and how long done tasks stay visible. */
export const taskRowsGroup: SettingsGroup = {
  id: 'rows',
  section: 'tasks',
  label: 'Task rows',
  summary: ({ store }) => completedSummary(completedSettings(store.data)),
  body(context) {
    const { data } = context.store;
    const impactOn = impactEnabled(data);
    const taskDeadlines = data.settings.taskDeadlines === true;
    const { show, keep } = completedSettings(data);
    return settingsCard(
      switchRow({
        label: 'Use impact',
        on: impactOn,
        flip: () => changeSettings(context, { impactOn: !impactOn }),
      }),
      switchRow({
        label: 'Deadlines on task rows',
        on: taskDeadlines,
        flip: () => changeSettings(context, { taskDeadlines: !taskDeadlines }),
      }),
      settingsRow(
        'Done tasks',
        buildSwitchSelect({
          label: 'Show done tasks',
          on: show,
          flip: () => changeSettings(context, { completed: { show: !show, keep } }),
        }),
      ),
      show &&
        selectRow('Done tasks stay', keep, completedKeepChoices, (chosen) =>
          changeSettings(context, { completed: { show: true, keep: chosen } }),
        ),
    );
  },
};

function pagesWithFilters(store: PlanStore): string[] {
  const pages = Object.keys(store.data.settings.quickFilters ?? {});
  return pages.filter((page) => store.quickFiltersFor(page).length > 0);
}

/** The quick filters above the tasks of a page. */
export const quickFiltersGroup: SettingsGroup = {
  id: 'quick',
  section: 'tasks',
  label: 'Quick filters',
  summary: ({ store }) => (pagesWithFilters(store).length > 0 ? 'On' : 'None'),
  body({ store }) {
    const pages = pagesWithFilters(store);
    if (pages.length === 0) return settingsCard(settingsRow('None yet', null));
    return settingsCard(
      pages.map((page) => {
        const name = store.viewName(page, pageLabel(page));
        const buttons = store.quickFiltersFor(page).map((filter) => {
          const remove = () => store.toggleQuickFilter(page, filter.id);
          const button = makeButton('mini-btn', remove, `${filter.name} ×`);
          button.title = `Remove from ${name}`;
          return button;
        });
        return settingsRow(name, buttons);
      }),
    );
  },
};
