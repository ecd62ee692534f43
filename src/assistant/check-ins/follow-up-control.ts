import '#assistant/settings/assistant-settings.css';
import type { BoardKind, Weekday } from '#foundation/basic-types.ts';
import { everyWeekday } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { checkInDaysText, checkInSlots, checkInSlotText } from '#plan/assistant/check-in-words.ts';
import type { CheckIn } from '#plan/document/habit-types.ts';
import { sortedWeekdays } from '#plan/habits/habit-rules.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { weekdayButtons } from '#tasks/pickers/weekday-buttons.ts';

/**
 * The control that shows a check-in or the choice of a time instead of its list. Without `checkInId`, it is the choice
 * of a time.
 */
interface OpenPart {
  readonly boardId: string;
  readonly checkInId?: string;
}

const openPart = new Signal<OpenPart | undefined>(undefined);
onLeavePage(() => {
  openPart.value = undefined;
});

/** The board of the control, and the function that switches between its parts. */
interface FollowUps {
  readonly store: PlanStore;
  readonly kind: Exclude<BoardKind, 'list'>;
  readonly boardId: string;
  /** Shows a check-in. Without an id, shows the choice of a time. With null, shows the list. */
  show(checkInId?: string | null): void;
}

function checkInRow({ store, show }: FollowUps, checkIn: CheckIn): HTMLElement {
  const { id } = checkIn;
  const ask = checkIn.ask.trim();
  const days = checkInDaysText(checkIn);
  const when = [`Assistant asks ${checkInSlotText(checkIn)}`, days !== 'every day' && days];
  const stop = () => {
    store.removeCheckIn(id);
    undoToast(store, 'Removed the check-in');
  };
  return buildElement(
    'div',
    { class: 'follow-up', dataset: { record: `check-in:${id}` } },
    makeSpan('follow-up-when', when.filter(Boolean).join(' · ')),
    makeButton('mini-btn', () => show(id), ask ? 'Edit' : 'Say what to ask'),
    makeButton('mini-btn', stop, 'Stop'),
    ask && makeDiv('follow-up-ask', `“${ask}”`),
  );
}

function checkInList(followUps: FollowUps, checkIns: readonly CheckIn[]): HTMLElement {
  const add = checkIns.length > 0 ? '+ Another follow-up' : '+ Schedule a coach follow-up';
  return makeDiv(
    'follow-ups',
    checkIns.map((checkIn) => checkInRow(followUps, checkIn)),
    // Otherwise the person would wait for messages that never come.
    checkIns.length > 0 &&
      !followUps.store.checkInPrefs.enabled &&
      makeDiv(
        'assistant-hint',
        'Check-ins are off. Let Assistant start conversations in Global Settings › Assistant.',
      ),
    makeButton('mini-btn', () => followUps.show(), add),
  );
}

function checkInDetail({ store, show }: FollowUps, { id, slot, days, ask }: CheckIn): HTMLElement {
  const setDays = (picked: Weekday[]) => {
    const isEveryDay = picked.length === everyWeekday.length;
    store.updateCheckIn(id, { days: isEveryDay ? undefined : sortedWeekdays(picked) });
  };
  let known = ask;
  const field = buildElement('textarea', {
    class: 'cmp-input',
    rows: 2,
    placeholder: 'Leave blank and Assistant works it out from the plan.',
    defaultValue: ask,
    'aria-label': 'What should Assistant raise?',
    onBlur() {
      const typed = field.value.trim();
      if (typed !== known) store.updateCheckIn(id, { ask: typed });
      known = typed;
    },
  });
  return makeDiv(
    'follow-ups',
    slot !== 'weekly' && [
      makeDiv('follow-up-name', 'Which days'),
      buildElement(
        'div',
        { class: 'follow-up-days', role: 'group', 'aria-label': 'Which days' },
        weekdayButtons(days ?? everyWeekday, setDays),
      ),
      makeDiv('assistant-hint', 'All seven means every day.'),
    ],
    makeDiv('follow-up-name', 'What should Assistant raise?'),
    field,
    makeButton('mini-btn', () => show(null), 'Save'),
  );
}

function slotChoice({ store, kind, boardId, show }: FollowUps, slot: (typeof checkInSlots)[number]) {
  const { id, label, hint } = slot;
  const time = id === 'own' ? undefined : store.checkInPrefs[id];
  const isOff = id !== 'own' && !time;
  const choose = () => {
    store.addCheckIn(kind, boardId, id);
    show(null);
  };
  const button = makeButton(
    'follow-up-slot',
    choose,
    makeSpan('', time ? `${label} · ${time}` : label),
    makeSpan('assistant-hint', isOff ? 'no time set for this — turn it on in Global Settings' : hint),
  );
  button.disabled = isOff;
  return button;
}

function slotPicker(followUps: FollowUps): HTMLElement {
  return makeDiv(
    'follow-ups',
    makeDiv('follow-up-name', 'When should Assistant bring this up?'),
    checkInSlots.map((slot) => slotChoice(followUps, slot)),
    makeButton('mini-btn', () => followUps.show(null), 'Never mind'),
  );
}

/** The control that schedules when the Assistant asks about a goal or project. */
export function renderFollowUpControl(
  store: PlanStore,
  kind: Exclude<BoardKind, 'list'>,
  boardId: string,
): HTMLElement {
  const show = (checkInId?: string | null) => {
    openPart.value = checkInId === null ? undefined : { boardId, ...(checkInId && { checkInId }) };
  };
  const followUps: FollowUps = { store, kind, boardId, show };
  const checkIns = store.checkInsFor(kind, boardId);
  const open = openPart.value?.boardId === boardId ? openPart.value : undefined;
  if (open && !open.checkInId) return slotPicker(followUps);
  const checkIn = recordById(checkIns, open?.checkInId);
  return checkIn ? checkInDetail(followUps, checkIn) : checkInList(followUps, checkIns);
}
