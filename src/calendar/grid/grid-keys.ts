import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { keyMark, openGridCreate, previewBox, stretchText } from './draw-to-create.ts';
import { clampSlotStart, slotMinutes } from './grid-geometry.ts';
import { gridGesture, type TimeGridContext } from './time-grid-context.ts';

type Step = -1 | 1;

const steps: Readonly<Record<string, Step>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/** Whether the grid was last used with a pointer. In that case a returning focus shows no selection. */
let isByPointer = false;

const openersIn = (day: Element) => [...day.querySelectorAll<HTMLElement>('.tg-open')];

function nextTo(day: Element, step: Step): HTMLElement | null {
  return (step > 0 ? day.nextElementSibling : day.previousElementSibling) as HTMLElement | null;
}

/** The next box on the same day, or the one that is nearest in time on the days beside it. */
function nextBox(from: HTMLElement, day: Element, step: Step, isAcross: boolean): HTMLElement | undefined {
  if (!isAcross) {
    const all = openersIn(day);
    return all[all.indexOf(from) + step];
  }
  const distance = (each: HTMLElement) =>
    Math.abs(each.getBoundingClientRect().top - from.getBoundingClientRect().top);
  for (let beside = nextTo(day, step); beside; beside = nextTo(beside, step)) {
    const [nearest] = openersIn(beside).sort((a, b) => distance(a) - distance(b));
    if (nearest) return nearest;
  }
  return undefined;
}

/**
 * Makes the grid usable by keyboard. The arrow keys move from box to box. When a day has the focus, they select half an
 * hour, with Shift a longer period, and Enter creates an item there.
 */
export function bindTimeGridKeys(context: TimeGridContext, days: HTMLElement): void {
  const clearMark = () => days.querySelector('.tg-mark')?.remove();
  const showMark = (day: HTMLElement) => {
    clearMark();
    keyMark.start = clampSlotStart(context, keyMark.start);
    keyMark.length = Math.min(keyMark.length, context.endHour * 60 - keyMark.start);
    const end = keyMark.start + keyMark.length;
    const time = stretchText(keyMark.start, end);
    const mark = previewBox(context, keyMark.start, end, time);
    mark.classList.add('tg-mark');
    sayAloud(() => (mark.isConnected ? time : undefined));
    day.append(mark);
    mark.scrollIntoView({ block: 'nearest' });
  };

  const onDayKey = (day: HTMLElement, event: KeyboardEvent, step: Step | undefined): boolean => {
    if (event.key === 'Enter' || event.key === ' ') {
      const mark = day.querySelector('.tg-mark');
      if (!mark) {
        showMark(day);
        return true;
      }
      const { left, top, width } = mark.getBoundingClientRect();
      gridGesture.draftAnchor = { x: left + width, y: top };
      const length = keyMark.length > slotMinutes ? keyMark.length : undefined;
      openGridCreate(context, day, day.dataset.date ?? '', keyMark.start, length);
      return true;
    }
    if (!step) return false;
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') nextTo(day, step)?.focus();
    else {
      if (event.shiftKey) keyMark.length = Math.max(slotMinutes, keyMark.length + step * slotMinutes);
      else keyMark.start += step * slotMinutes;
      showMark(day);
    }
    return true;
  };

  days.addEventListener('pointerdown', () => {
    isByPointer = true;
  });
  days.addEventListener('keydown', (event) => {
    isByPointer = false;
    const { target } = event;
    if (!(target instanceof HTMLElement) || event.altKey || event.ctrlKey || event.metaKey) return;
    const day = target.closest<HTMLElement>('.tg-day');
    const step = steps[event.key];
    if (!day) return;
    if (target === day) {
      if (!onDayKey(day, event, step)) return;
    } else if (step && target.matches('.tg-open')) {
      const isAcross = event.key === 'ArrowLeft' || event.key === 'ArrowRight';
      nextBox(target, day, step, isAcross)?.focus();
    } else return;
    event.preventDefault();
    event.stopPropagation();
  });
  days.addEventListener('focusin', ({ target }) => {
    // When the Create sheet closes, the focus returns before the selection has moved on.
    queueMicrotask(() => {
      // After a press with a pointer the person knows where it was, even if they have typed a title since.
      if (!isByPointer && target instanceof HTMLElement && target.matches('.tg-day:focus-visible'))
        showMark(target);
    });
  });
  days.addEventListener('focusout', clearMark);
}
