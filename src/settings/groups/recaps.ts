import './recaps.css';
import { clockTextOfHours, dateKeyOf, longDayNames, relativeDay } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { orderArrows } from '#foundation/ui/order-arrows.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { numberField, selectControl } from '#foundation/ui/setting-rows.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Recap, RecapStep } from '#plan/document/review-types.ts';
import { recapDueText, reviewSectionBlurbs, reviewSectionTitles } from '#plan/planning/recaps.ts';
import { looseOnCard, numberChoices, settingsCard } from '#settings/settings-card.ts';
import type { SettingsContext, SettingsGroup } from '#settings/settings-groups.ts';

type Cadence = Recap['cadence'];

/** How often a recap is due, with the default day for a new one. */
const cadences: readonly { id: Cadence; label: string; anchor: number | null }[] = [
  { id: 'daily', label: 'Daily', anchor: null },
  { id: 'weekly', label: 'Weekly', anchor: 0 },
  { id: 'monthly', label: 'Monthly', anchor: 1 },
  { id: 'quarterly', label: 'Quarterly', anchor: 1 },
];

const hours = [0, 6, 7, 8, 9, 12, 17, 18, 19, 20, 21];
const staleDays = [3, 7, 14, 30, 60, 90];

/** The sections that can be added to a recap. Released items are no longer offered. */
const offeredScopes = Object.keys(reviewSectionTitles).filter((scope) => scope !== 'released');

const sorted = <Item extends { order: number }>(items: readonly Item[]) =>
  items.toSorted((one, other) => one.order - other.order);

const field = (words: string, control: HTMLElement) => buildElement('label', null, words, control);

/** The field for the day or the hour at which a recap is due. */
function dueField(recap: Recap, change: (changes: Partial<Recap>) => void): HTMLElement {
  const { cadence, anchor, hourOfDay = 0, name } = recap;
  if (cadence === 'daily') {
    const choices = numberChoices(hours, hourOfDay, (hour) =>
      hour === 0 ? 'Any time' : clockTextOfHours(hour),
    );
    const select = selectControl(`${name}: from`, String(hourOfDay), choices, (hour) =>
      change({ hourOfDay: Number(hour) }),
    );
    select.title = 'Before this hour it is not due at all.';
    return field('From', select);
  }
  if (cadence === 'weekly') {
    const days = longDayNames.map((label, id) => ({ id: String(id), label }));
    const select = selectControl(`${name}: day of the week`, String(anchor ?? 1), days, (day) =>
      change({ anchor: Number(day) }),
    );
    return field('On', select);
  }
  const day = numberField(`${name}: day of the month`, anchor ?? 1, { min: 1, max: 28, empty: 1 }, (dom) =>
    change({ anchor: dom }),
  );
  return field('Day', day);
}

function lastRun(recap: Recap): string {
  // This is also shown for a recap that is switched off.
  const due = recapDueText({ ...recap, enabled: true });
  if (!recap.lastRunAt) return `Never run · ${due.replace(/^./, (letter) => letter.toUpperCase())}`;
  return `Last run ${relativeDay(dateKeyOf(recap.lastRunAt))} · ${due}`;
}

function recapHead({ store }: SettingsContext, recap: Recap): HTMLElement {
  const { id, name, cadence, enabled } = recap;
  const change = (changes: Partial<Recap>) => store.updateRecap(id, changes);
  const nameInput = textInput('Name', name);
  nameInput.classList.add('gs-recap-name');
  nameInput.ariaLabel = 'Name of the recap';
  nameInput.addEventListener('change', () => {
    const typed = nameInput.value.trim();
    if (typed) change({ name: typed });
    else nameInput.value = latest(store.data.recaps, recap).name;
  });
  const cadenceSelect = selectControl(`${name}: every`, cadence, cadences, (picked) =>
    change({ cadence: picked, anchor: cadences.find((each) => each.id === picked)?.anchor ?? null }),
  );
  const remove = () => {
    const says = `Deleted ${latest(store.data.recaps, recap).name}`;
    store.deleteRecap(id);
    undoToast(store, says);
  };
  return makeDiv(
    'gs-recap-head wrap-row',
    nameInput,
    field('Every', cadenceSelect),
    dueField(recap, change),
    buildSwitchSelect({
      label: `${name} — switched on`,
      on: enabled,
      onWord: 'On',
      offWord: 'Off',
      flip: () => change({ enabled: !enabled }),
    }),
    removeButton(`Delete ${name}`, remove, { title: 'Delete' }),
    makeSpan('gs-recap-last', lastRun(recap)),
  );
}

function stepRow({ store }: SettingsContext, recap: Recap, step: RecapStep, at: number): HTMLElement {
  const { scope, enabled, limit } = step;
  const title = reviewSectionTitles[scope] ?? scope;
  const change = (changes: Partial<RecapStep>) => store.updateRecapStep(recap.id, step.id, changes);
  const toggle = makeButton(enabled ? 'mini-btn on' : 'mini-btn', () => change({ enabled: !enabled }), title);
  toggle.ariaPressed = String(enabled);
  const stale = selectControl(
    `${title}: how long untouched`,
    String(step.staleDays ?? ''),
    [
      { id: '', label: 'Always' },
      ...numberChoices(staleDays, step.staleDays, (days) => `Untouched ${days} days`),
    ],
    (days) => change({ staleDays: days ? Number(days) : null }),
  );
  stale.title = 'Only surface items nobody has looked at for this long.';
  const most = numberField(`${title}: most`, limit, { min: 1, max: 50, empty: 10 }, (count) =>
    change({ limit: count }),
  );
  most.title = 'Most items to show. Bounded reviews are the ones that get finished.';
  const row = makeDiv(
    'gs-recap-step wrap-row',
    toggle,
    stale,
    field('Most', most),
    makeSpan(
      '',
      orderArrows(title, at, recap.steps.length, (way) => store.moveRecapStep(recap.id, step.id, way)),
      removeButton(`Remove: ${title}`, () => store.removeRecapStep(recap.id, step.id)),
    ),
  );
  row.dataset.record = `recap-step:${step.id}`;
  row.title = reviewSectionBlurbs[scope] ?? '';
  return row;
}

function newStepField({ store }: SettingsContext, { id, name, steps }: Recap): Child {
  const missing = offeredScopes.filter((scope) => !steps.some((step) => step.scope === scope));
  if (missing.length === 0) return null;
  const choices = [
    { id: '', label: '+ Add something to review' },
    ...missing.map((scope) => ({ id: scope, label: reviewSectionTitles[scope] ?? scope })),
  ];
  const select = selectControl(`${name}: add something to review`, '', choices, (scope) => {
    if (scope) store.addRecapStep(id, scope);
  });
  // A menu with a single section left would turn into two buttons, one of which does nothing.
  select.dataset.keepSelect = '';
  return looseOnCard(select);
}

/** The recaps: regular reviews of the parts of the plan that the person chooses. */
export const recapsGroup: SettingsGroup = {
  id: 'recaps',
  section: 'plan',
  label: 'Recaps',
  summary({
    store: {
      data: { recaps },
    },
  }) {
    const [first] = sorted(recaps.filter(({ enabled }) => enabled));
    if (first) return `${first.name} ${recapDueText(first)}`;
    return recaps.length > 0 ? 'On' : 'None';
  },
  body(context) {
    const { store } = context;
    const add = ({ id, label, anchor }: (typeof cadences)[number]) => {
      const word = label.toLowerCase();
      return makeButton('mini-btn', () => store.addRecap(`New ${word} recap`, id, anchor), `+ ${word}`);
    };
    return [
      sorted(store.data.recaps).map((recap) => {
        const card = settingsCard(
          recapHead(context, recap),
          sorted(recap.steps).map((step, at) => stepRow(context, recap, step, at)),
          newStepField(context, recap),
        );
        card.dataset.record = `recap:${recap.id}`;
        card.role = 'group';
        card.ariaLabel = recap.name;
        return card;
      }),
      makeDiv(
        'gs-recap-new',
        cadences.map(add),
        store.data.recaps.length > 0 &&
          makeButton('mini-btn', () => context.go('recaps'), 'Go through a recap'),
      ),
    ];
  },
};
