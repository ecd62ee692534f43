import './calendar-problem.css';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';

const shownMs = 9_000;

/** Shows that a calendar has refused a change. */
export function showCalendarProblem(text: string): void {
  for (const shown of document.querySelectorAll('.calendar-problem')) shown.remove();
  const banner = makeDiv('calendar-problem');
  banner.role = 'alert';
  document.body.append(banner);
  // The text is added after the banner is on the page, because screen readers only read out changes of an alert.
  banner.append(
    makeSpan('', text),
    makeButton('mini-btn', () => banner.remove(), 'Dismiss'),
  );
  setTimeout(() => banner.remove(), shownMs);
}
