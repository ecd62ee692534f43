import '#assistant/settings/assistant-settings.css';
import { renderLinkChips, withoutRef } from '#assistant/settings/ref-chips.ts';
import type { Weekday } from '#foundation/basic-types.ts';
import { everyWeekday } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildSegments, buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { isPrivateItem } from '#plan/assistant/assistant-access.ts';
import { routineScheduleText } from '#plan/assistant/check-in-words.ts';
import { randomId } from '#plan/document/ids.ts';
import type { AssistantRoutine, CoachPrefs } from '#plan/document/settings-types.ts';
import { sortedWeekdays } from '#plan/habits/habit-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { weekdayButtons } from '#tasks/pickers/weekday-buttons.ts';
import { keptField } from '#tasks/settled-field.ts';

const longestName = 60;
const usualName = 'Check-in';

const rhythms = [
  { id: 'day', label: 'Every day' },
  { id: 'week', label: 'Weekly' },
] as const;

const pauseChoices = [
  { id: 'paused', label: 'Paused' },
  { id: 'running', label: 'Running' },
] as const;

/** A new routine: a check-in on weekday mornings. */
export function newRoutine(): AssistantRoutine {
  return {
    id: randomId('ci'),
    name: usualName,
    on: true,
    at: '08:30',
    every: 'day',
    days: [1, 2, 3, 4, 5],
    day: 5,
    topics: [],
  };
}

const routinesOf = (store: PlanStore): AssistantRoutine[] => store.data.settings.coach?.routines ?? [];

function changeRoutine(store: PlanStore, id: string, changes: Partial<AssistantRoutine>): void {
  const routines = routinesOf(store).map((routine) =>
    routine.id === id ? { ...routine, ...changes } : routine,
  );
  store.updateCoach({ routines });
}

function nameField(store: PlanStore, { id, name }: AssistantRoutine): HTMLInputElement {
  const field = textInput(usualName, name);
  let known = name;
  field.maxLength = longestName;
  field.ariaLabel = 'Check-in name';
  field.addEventListener('blur', () => {
    field.value = field.value.trim() || usualName;
    if (field.value === known) return;
    known = field.value;
    changeRoutine(store, id, { name: known });
  });
  return field;
}

/** The weekdays of a daily routine, of which at least one stays selected, or the single weekday of a weekly one. */
function daysRow(
  { every, days, day }: AssistantRoutine,
  change: (changes: Partial<AssistantRoutine>) => void,
) {
  if (every === 'week') {
    // `picked` contains the old day and the newly pressed one. It is empty if the old day was pressed again.
    const pick = (picked: Weekday[]) => change({ day: picked.find((other) => other !== day) ?? day });
    return settingsRow('Day', makeGroup('follow-up-days', 'Day', weekdayButtons([day], pick)));
  }
  const pick = (picked: Weekday[]) => {
    if (picked.length > 0)
      change({ days: picked.length === everyWeekday.length ? [] : sortedWeekdays(picked) });
  };
  const on = days.length > 0 ? days : everyWeekday;
  return settingsRow('Days', makeGroup('follow-up-days', 'Days', weekdayButtons(on, pick)));
}

function routineBlock(store: PlanStore, routine: AssistantRoutine): HTMLElement {
  const { id, name, on, at, every, topics } = routine;
  const change = (changes: Partial<AssistantRoutine>) => changeRoutine(store, id, changes);
  const remove = () => {
    const text = 'Deleted the check-in';
    store.batch(text, () =>
      store.updateCoach({ routines: routinesOf(store).filter((other) => other.id !== id) }),
    );
    undoToast(store, text);
  };
  const { coach } = store.data.settings;
  const topicsNow = () => recordById(routinesOf(store), id)?.topics ?? [];
  const chips = renderLinkChips(store, {
    kinds: ['list', 'goal', 'pillar', 'notebook', 'calendar'],
    refs: topics,
    isOffered: ({ kind, id: refId }) => !isPrivateItem(coach, kind, refId),
    add: (ref) => changeRoutine(store, id, { topics: [...topicsNow(), ref] }),
    remove: (ref) => changeRoutine(store, id, { topics: withoutRef(topicsNow(), ref) }),
  });
  return buildElement(
    'div',
    { class: on ? 'routine' : 'routine is-off', dataset: { record: `routine:${id}` } },
    makeDiv(
      'routine-head',
      nameField(store, routine),
      buildSwitchSelect({
        label: `${name} on`,
        on,
        onWord: 'On',
        offWord: 'Off',
        flip: () => change({ on: !on }),
      }),
    ),
    settingsRow(
      'Time',
      keptField('time', at, 'Time', (time) => change({ at: time })),
    ),
    settingsRow(
      'How often',
      buildSegments('How often', rhythms, every, (picked) => change({ every: picked })),
    ),
    daysRow(routine, change),
    settingsRow('Topics to review', chips, { wide: true }),
    makeDiv(
      'routine-foot wrap-row',
      makeSpan('assistant-hint', routineScheduleText(routine)),
      removeButton('Delete check-in', remove, {
        className: 'mini-btn is-danger',
        title: '',
        face: 'Delete check-in',
      }),
    ),
  );
}

/** The settings for when the Assistant stays silent. */
function pausing(store: PlanStore): HTMLElement[] {
  const { quietFrom = '21:00', quietTo = '07:00', paused } = store.data.settings.coach ?? {};
  const change = (changes: CoachPrefs) => store.updateCoach(changes);
  return [
    settingsRow(
      'Quiet hours',
      makeDiv(
        'quiet-hours wrap-row',
        keptField('time', quietFrom, 'Quiet from', (time) => change({ quietFrom: time })),
        'to',
        keptField('time', quietTo, 'Quiet until', (time) => change({ quietTo: time })),
      ),
    ),
    settingsRow(
      'Pause check-ins',
      buildSegments('Pause check-ins', pauseChoices, paused ? 'paused' : 'running', (picked) =>
        change({ paused: picked === 'paused' }),
      ),
    ),
  ];
}

/** The routine check-ins of the Assistant, with their topics and the quiet hours. */
export function renderRoutines(store: PlanStore): HTMLElement[] {
  const isOn = store.data.settings.coach?.routinesOn === true;
  const routines = routinesOf(store);
  const change = (changes: CoachPrefs) => store.updateCoach(changes);
  return [
    switchRow({
      label: 'Assistant checks in with me',
      on: isOn,
      flip: () => change({ routinesOn: !isOn }),
    }),
    ...routines.map((routine) => routineBlock(store, routine)),
    makeDiv(
      'routine-new',
      makeButton(
        'mini-btn',
        () => change({ routines: [...routinesOf(store), newRoutine()] }),
        '+ Add a check-in',
      ),
    ),
    ...pausing(store),
  ];
}
