import { minutesNow } from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { buildSvg } from '#foundation/ui/icons.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type BusyItem, busyItems } from '#plan/planning/focus-picks.ts';
import {
  type FocusClock,
  focusedTask,
  focusOverlaps,
  minuteText,
  timerText,
} from '#plan/planning/focus-session.ts';
import { taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { tickPress } from '#tasks/row/tick-press.ts';
import { renderDayStrip } from './day-strip.ts';
import { areLengthsOpen } from './focus-state.ts';
import { isShownOver, shownMinute } from './focus-ticker.ts';
import {
  clockNow,
  endFocusSession,
  keepOverlap,
  markFocusDone,
  pauseOrResumeFocus,
  setFocusLength,
} from './session-changes.ts';

const minuteMs = 60_000;
const stepMinutes = 5;
const lengths = [10, 15, 25, 45, 60];
const shownSteps = 3;

const ringRadius = 84;
const ringLength = 2 * Math.PI * ringRadius;

/** The offset of the ring's dashes, which shows how much time has passed. */
const ringOffset = ({ remainingMs }: FocusClock, totalMs: number) =>
  ringLength * (1 - Math.min(1, Math.max(0, remainingMs) / totalMs));

const lengthText = ({ isOver, minutes }: FocusClock) => `${isOver ? 'over your' : 'of'} ${minutes} min`;

/** The class of the ring. A session that is over its time by hours needs smaller digits. */
const ringClass = (clock: FocusClock) =>
  ['fm-ring', clock.isOver && 'is-over', timerText(clock).length > 6 && 'is-long'].filter(Boolean).join(' ');

const circle = (className: string) =>
  buildSvg('circle', { class: className, cx: 100, cy: 100, r: ringRadius });

/** The remaining time, in a ring that shows it too. */
function ring(session: SavedFocusSession): HTMLElement {
  const clock = clockNow(session);
  const drawing = buildSvg('svg', { viewBox: '0 0 200 200', 'aria-hidden': true });
  const arc = circle('fm-arc');
  arc.setAttribute('stroke-dasharray', String(ringLength));
  arc.setAttribute('stroke-dashoffset', String(ringOffset(clock, session.totalMs)));
  drawing.append(circle('fm-track'), arc);
  return buildElement(
    'div',
    { class: ringClass(clock), role: 'timer' },
    drawing,
    makeDiv('fm-time', makeSpan('fm-timer', timerText(clock)), makeSpan('fm-of', lengthText(clock))),
  );
}

/** Updates the timer on the screen without a redraw. */
export function showClock(session: SavedFocusSession): void {
  const clock = clockNow(session);
  const shown = document.querySelector('.fm-ring');
  if (!shown) return;
  shown.className = ringClass(clock);
  shown
    .querySelector('.fm-arc')
    ?.setAttribute('stroke-dashoffset', String(ringOffset(clock, session.totalMs)));
  const texts = { '.fm-timer': timerText(clock), '.fm-of': lengthText(clock) };
  for (const [selector, text] of Object.entries(texts)) {
    const element = shown.querySelector(selector);
    if (element && element.textContent !== text) element.textContent = text;
  }
}

/** The buttons that make the session shorter or longer, or choose another length. */
function lengthRow(context: PlanningContext, session: SavedFocusSession): Child {
  const { isOver, minutes, spentMs } = clockNow(session);
  const setLength = (ms: number) => setFocusLength(context, session, ms);
  const isOpen = areLengthsOpen.value;
  const step = (sign: string, says: string, ms: number) => {
    const button = makeButton('mini-btn', () => setLength(ms), `${sign} ${stepMinutes}`);
    button.ariaDescription = `${stepMinutes} minutes ${says}`;
    return button;
  };
  const longer = (isOver ? spentMs : session.totalMs) + stepMinutes * minuteMs;
  const choose = makeButton(
    'mini-btn fm-choose',
    () => {
      areLengthsOpen.value = !isOpen;
    },
    `${minutes} min`,
    makeSign('', ' ▾'),
  );
  choose.ariaExpanded = String(isOpen);
  return [
    makeDiv(
      'fm-length',
      step('−', 'shorter', session.totalMs - stepMinutes * minuteMs),
      choose,
      step('+', 'longer', longer),
    ),
    isOpen && lengthChoices(context, session),
  ];
}

function lengthChoices(context: PlanningContext, session: SavedFocusSession): HTMLElement {
  const { minutes } = clockNow(session);
  const { startMin, day, taskId } = session;
  const choices = lengths.map((length) => {
    const isBusy = busyItems(context.store.data, day, startMin, startMin + length, taskId).length > 0;
    const pick = () => {
      areLengthsOpen.value = false;
      setFocusLength(context, session, length * minuteMs);
      document.querySelector<HTMLElement>('.fm-choose')?.focus();
    };
    return buildElement(
      'button',
      {
        class: `mini-btn fm-preset${length === minutes ? ' on' : ''}${isBusy ? ' is-busy' : ''}`,
        type: 'button',
        'aria-pressed': String(length === minutes),
        'aria-label': `${length} minutes, ${isBusy ? 'overlaps something' : 'free'}`,
        onClick: pick,
      },
      buildElement('b', null, length),
      makeSpan('', isBusy ? 'Overlaps' : 'Free'),
    );
  });
  return makeDiv('fm-presets', choices);
}

/** Warns about the next event or task that the session will overlap, unless the person has accepted that. */
function overlapWarning(
  context: PlanningContext,
  session: SavedFocusSession,
  overlaps: readonly BusyItem[],
): HTMLElement | undefined {
  const now = minutesNow();
  // There is no need to warn about something that has already begun.
  const first = overlaps.find(({ title, start }) => start > now && !session.kept.includes(title));
  if (!first) return undefined;
  const { endMinute, spentMs } = clockNow(session);
  const left = first.start - now;
  const shortened = Math.round(spentMs / minuteMs) + left;
  const shorten = () => setFocusLength(context, session, spentMs + left * minuteMs);
  return makeDiv(
    'fm-warning',
    buildElement(
      'p',
      null,
      `Ends ${minuteText(endMinute)} · runs into ${first.title} at ${minuteText(first.start)}`,
    ),
    makeDiv(
      'fm-buttons',
      makeButton('mini-btn', shorten, `Shorten to ${shortened} min`),
      makeButton('mini-btn', () => keepOverlap(context, session, first.title), 'Keep'),
    ),
  );
}

/** The open steps of the task. */
function nextSteps({ store }: PlanningContext, { id, steps = [] }: Task): Child {
  const open = steps.filter(({ done }) => !done).sort((a, b) => a.order - b.order);
  if (open.length === 0) return undefined;
  return buildElement(
    'ul',
    { class: 'fm-steps' },
    open.slice(0, shownSteps).map((step) => {
      const box = smallCheckbox(false, step.text);
      const line = buildElement('li', null, buildElement('label', { class: 'fm-step' }, box, step.text));
      const show = (isDone: boolean) => {
        line.classList.toggle('is-ticked', isDone);
        box.checked = isDone;
      };
      const change = (done: boolean) => store.toggleStep(id, step.id, done);
      box.addEventListener('change', tickPress({ row: () => line, show, change }));
      return line;
    }),
  );
}

/** The running session: its task, the timer and the buttons. */
export function renderRunScreen(context: PlanningContext, session: SavedFocusSession): HTMLElement {
  const { store } = context;
  const task = focusedTask(store.data, session);
  const minute = shownMinute.value;
  const clock = clockNow(session);
  const overlaps = focusOverlaps(store.data, session, clock, minute);
  const isPaused = session.resumedAt === null;
  const place = task && taskPlaceLabel(store, task);
  return makeDiv(
    'fm-run',
    renderDayStrip(context, session, overlaps),
    makeDiv(
      'fm-panel',
      makeDiv(
        'fm-head',
        makeSpan('fm-label', isPaused ? 'Paused' : isShownOver.value ? 'Over your time' : 'Focusing on'),
        buildElement('h2', null, task?.title),
        place && buildElement('p', null, place),
      ),
      ring(session),
      lengthRow(context, session),
      overlapWarning(context, session, overlaps),
      task && nextSteps(context, task),
      makeDiv(
        'fm-buttons',
        makeButton('mini-btn', () => pauseOrResumeFocus(context, session), isPaused ? 'Resume' : 'Pause'),
        makeButton('mini-btn', () => endFocusSession(context, session), 'End'),
        makeButton('mini-btn is-main', () => markFocusDone(context, session), 'Mark done'),
      ),
    ),
  );
}
