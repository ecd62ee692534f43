import './reminder-card.css';
import type { MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, clockText, nowStamp, shiftStamp, todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import type { ControlIdentity } from '#foundation/ui/focus-after-redraw.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { whileShown } from '#foundation/ui/while-shown.ts';
import { coveringWindow } from '#foundation/ui/windows.ts';
import { isSameThing } from '#plan/reminders/alarm-rules.ts';
import { remindedTask } from '#plan/reminders/reminded-tasks.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import { subjectText } from '#plan/reminders/reminder-texts.ts';
import { dayTimeOf } from '#plan/tasks/day-times.ts';
import type { PlanStore } from '#store/plan-store.ts';

const keepUpEveryMs = 15_000;

/** In milliseconds. Whoever presses sooner after a card has come means what was there before. */
const unseenMs = 500;

/** Scrolls to the newest card, which is the last one. If there are many, it would be out of sight. */
function showNewest(stack: HTMLElement): void {
  stack.scrollTop = stack.scrollHeight;
}

/**
 * Raises the cards above the window in front, if they would cover it. It may be a question. If there is no room for a
 * card above it, only its bottom row stays free. That is where its last button is, unless the window has scrolled that
 * out of sight.
 */
function leaveWindowFree(stack: HTMLElement): void {
  const { box } = coveringWindow() ?? {};
  const last = [...(box?.querySelectorAll('button') ?? [])].findLast((button) => button.checkVisibility());
  const around = box?.getBoundingClientRect() ?? new DOMRect();
  const row = last?.getBoundingClientRect() ?? new DOMRect();
  const { style } = stack;
  style.removeProperty('--window-foot');
  const { offsetTop: margin = 0, offsetHeight: height = 0 } =
    stack.querySelector<HTMLElement>('.rc-card') ?? {};
  const isSeen = row.bottom <= around.bottom && row.top > innerHeight / 2;
  const free = around.top >= height + 2 * margin ? around : isSeen ? row : new DOMRect();
  const isCovered = free.bottom > stack.offsetTop + margin && around.right > stack.offsetLeft;
  if (isCovered) style.setProperty('--window-foot', `${Math.round(innerHeight - free.top)}px`);
}

/** The container for the unanswered cards, in the corner of the page. */
function cardStack(): HTMLElement {
  const open = document.querySelector<HTMLElement>('.rc-stack');
  if (open) return open;
  const stack = makeDiv('rc-stack');
  stack.dataset.aboveWindows = '';
  // Keeps the focus in the field in which the person is writing. Losing it would end the edit.
  stack.addEventListener('mousedown', (event) => event.preventDefault());
  document.body.append(stack);
  const { style } = document.documentElement;
  let height = 0;
  const place = () => {
    // Other things at the foot of the page make room for the cards.
    style.setProperty('--reminder-cards', `${stack.offsetHeight}px`);
    leaveWindowFree(stack);
    // Somebody may have scrolled to an older card, and a message alone doesn't change that.
    if (stack.offsetHeight === height) return;
    height = stack.offsetHeight;
    showNewest(stack);
  };
  // In the next frame, because placing the cards may change their size: the browser takes that for an error here.
  const sizes = new ResizeObserver(() => requestAnimationFrame(place));
  // Some windows move while they open.
  const placeAgain = ({ target, currentTarget }: Event) => {
    if (target === currentTarget && stack.isConnected) place();
  };
  const follow = () => {
    sizes.disconnect();
    const { box, backdrop } = coveringWindow() ?? {};
    box?.addEventListener('transitionend', placeAgain);
    if (stack.isConnected) for (const element of [stack, box, backdrop]) if (element) sizes.observe(element);
  };
  follow();
  // A window can open or close while cards are waiting.
  const windows = new MutationObserver(() => {
    follow();
    if (stack.isConnected) return;
    windows.disconnect();
    style.removeProperty('--reminder-cards');
  });
  windows.observe(document.body, { childList: true });
  return stack;
}

/** The cards that haven't been answered. */
export function openCards(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('.rc-card')];
}

/** Removes a card. With the last card, the container is removed as well. */
export function closeCard(card: HTMLElement): void {
  const stack = card.parentElement;
  card.remove();
  if (stack?.childElementCount === 0) stack.remove();
}

/** Shows the reminder of a task as a card that stays until it is answered. */
export function showReminderCard(store: PlanStore, reminder: ReminderOccurrence, open: () => void): void {
  const { key, objectId, title } = reminder;
  const stack = cardStack();
  const close = () => closeCard(card);
  // The control that had the focus before the card. It gets the focus back.
  let left: ControlIdentity | undefined;
  const answer = (run: () => void) => () => {
    run();
    close();
    giveFocusBack(left);
  };
  const again = (until: () => MinuteStamp, label: string) => {
    const snooze = () => {
      const task = remindedTask(store.data, objectId, new Date());
      if (!task) return;
      const run = () => store.snoozeReminder(task.id, until());
      changeWithUndo(store, `Snoozed: ${label}`, () => store.batch('Snoozed the reminder', run));
    };
    const button = makeButton('mini-btn', answer(snooze), label);
    button.ariaDescription = 'Remind me again';
    return button;
  };
  const markDone = answer(() => changeWithUndo(store, 'Marked done', () => store.completeReminded(objectId)));
  const openIt = () => {
    store.closeReminder(reminder);
    close();
    open();
  };
  const morning = dayTimeOf('morning');
  const dismiss = makeButton(
    'icon-btn rc-x',
    answer(() => store.closeReminder(reminder)),
    '×',
  );
  dismiss.title = dismiss.ariaLabel = 'Dismiss';

  // All cards are equally high, so that the next press at the place of × is for the × of the next card.
  const name = makeButton('rc-title one-line', openIt, title);
  name.title = title;

  const time = makeDiv('rc-body', subjectText(reminder));
  // The text is updated regularly, because a card can stay for days.
  whileShown(time, keepUpEveryMs, () => {
    const text = subjectText(reminder);
    if (time.textContent !== text) time.textContent = text;
  });

  const card = buildElement(
    'div',
    {
      class: 'rc-card is-new',
      role: 'alertdialog',
      'aria-label': `Reminder: ${title}`,
      dataset: { key, record: `reminder:${key}` },
    },
    makeDiv('rc-head', makeSpan('', 'Reminder'), dismiss),
    name,
    time,
    makeDiv(
      'rc-acts',
      makeButton('mini-btn is-main', markDone, 'Mark done'),
      again(() => shiftStamp(nowStamp(), 10), '10 min'),
      again(() => shiftStamp(nowStamp(), 60), '1 hour'),
      again(() => `${addDays(todayKey(), 1)}T${morning}`, `Tomorrow ${clockText(morning)}`),
    ),
  );
  // The card doesn't get the focus, so it has to be read out explicitly.
  sayAloud(() => `Reminder: ${title}. ${time.textContent}`);
  card.addEventListener('focusin', ({ relatedTarget }) => {
    if (relatedTarget instanceof Element && !card.contains(relatedTarget)) left = noteOpener(relatedTarget);
  });
  // Of several reminders of the same thing, the last one is enough.
  for (const other of stack.querySelectorAll<HTMLElement>('.rc-card')) {
    if (isSameThing(other.dataset.key ?? '', reminder)) other.remove();
  }
  stack.append(card);
  setTimeout(() => card.classList.remove('is-new'), unseenMs);
  showNewest(stack);
}
