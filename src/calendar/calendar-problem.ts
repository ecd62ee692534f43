import './calendar-problem.css';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';

const shownMs = 9_000;

/** Tells that a calendar did not take a change. */
export function showCalendarProblem(text: string): void {
  for (const shown of document.querySelectorAll('.calendar-problem')) shown.remove();
  const banner = makeDiv('calendar-problem');
  banner.role = 'alert';
  document.body.append(banner);
  // Filled after it stands in the page: an alert tells what changes in it.
  banner.append(
    makeSpan('', text),
    makeButton('mini-btn', () => banner.remove(), 'Dismiss'),
  );
  setTimeout(() => banner.remove(), shownMs);
}
