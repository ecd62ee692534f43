import './templates.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { relativeDay, todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { TaskTemplate } from '#plan/document/task-types.ts';
import { captureList } from '#plan/lists/inbox.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { templateSummary, templateTasks } from '#plan/tasks/task-templates.ts';
import { cardBlurb, settingsCard } from '#settings/settings-card.ts';
import type { SettingsContext, SettingsGroup } from '#settings/settings-groups.ts';
import { settledField } from '#tasks/settled-field.ts';

const mostShown = 12;

interface Run {
  readonly id: string;
  readonly firstDay: DayKey;
  readonly listId: string;
}

/**
 * The template whose preview is open, with the first day and the list for its tasks. An empty list stands for the
 * default one.
 */
const run = new Signal<Run | undefined>(undefined);

function preview(template: TaskTemplate, firstDay: DayKey): HTMLElement {
  const tasks = templateTasks(template, firstDay);
  const rest = tasks.length - mostShown;
  return makeDiv(
    'gs-blurb',
    `Would create ${plural(tasks.length, 'task')}:`,
    buildElement(
      'ul',
      { class: 'tpl-tasks' },
      tasks
        .slice(0, mostShown)
        .map(({ title, scheduledFor }) =>
          buildElement(
            'li',
            null,
            title,
            makeSpan('tpl-day', scheduledFor ? relativeDay(scheduledFor) : 'no date'),
          ),
        ),
    ),
    rest > 0 && `…and ${rest} more`,
  );
}

function runPanel({ store }: SettingsContext, template: TaskTemplate): HTMLElement | undefined {
  const shown = run.value;
  if (shown?.id !== template.id) return undefined;
  const { firstDay, listId } = shown;
  const change = (changes: Partial<Run>) => {
    run.value = { ...(run.value ?? shown), ...changes };
  };
  const usual = captureList(store.data);
  const lists = store.visibleLists().filter(({ id }) => id !== usual?.id);
  const close = () => {
    run.value = undefined;
  };
  const create = () => {
    const { firstDay, listId } = run.value ?? shown;
    const { length } = store.runTemplate(template.id, firstDay, listId);
    close();
    if (length > 0) undoToast(store, `${plural(length, 'task')} created`);
  };
  return makeDiv(
    'tpl-run',
    settingsRow(
      'Starting',
      settledField('date', firstDay, 'Starting', (day) => change({ firstDay: day ?? todayKey() })),
    ),
    selectRow(
      'Into',
      listId,
      [{ id: '', label: usual?.name ?? 'Inbox' }, ...lists.map(({ id, name }) => ({ id, label: name }))],
      (id) => change({ listId: id }),
    ),
    preview(template, firstDay),
    makeDiv(
      'gs-actions',
      makeButton('mini-btn is-main', create, 'Create them'),
      makeButton('mini-btn', close, 'Cancel'),
    ),
  );
}

function templateRow(context: SettingsContext, template: TaskTemplate): HTMLElement {
  const { store } = context;
  const { id, name } = template;
  const isOpen = run.value?.id === id;
  const toggle = () => {
    run.value = isOpen ? undefined : { id, firstDay: todayKey(), listId: '' };
  };
  const runButton = makeButton('mini-btn', toggle, isOpen ? 'Close' : 'Run…');
  runButton.ariaLabel = `${isOpen ? 'Close' : 'Run'} ${name}`;
  runButton.ariaExpanded = String(isOpen);
  return makeDiv(
    'tpl-row',
    makeDiv(
      'sw-row',
      makeDiv(
        'gs-words',
        renameableLabel(name, 'tpl-name', (text) => store.renameTemplate(id, text)),
        makeDiv('gs-blurb', templateSummary(template)),
      ),
      makeDiv(
        'gs-actions',
        runButton,
        confirmButton({
          label: 'Delete',
          name: `Delete ${name}`,
          confirm: 'Delete it',
          key: `template:${id}`,
          title: 'Removes the template. Anything you already made from it stays.',
          onConfirm: () => store.deleteTemplate(id),
        }),
      ),
    ),
    runPanel(context, template),
  );
}

/** The saved sets of tasks, which can be created again. */
export const templatesGroup: SettingsGroup = {
  id: 'templates',
  section: 'tasks',
  label: 'Templates',
  isOffered: experimentalOn,
  summary: ({ store }) => (store.templates.length > 0 ? 'Added' : 'None yet'),
  body(context) {
    const { templates } = context.store;
    return settingsCard(
      templates.length === 0 && cardBlurb('None yet'),
      templates.map((template) => templateRow(context, template)),
    );
  },
};
