import { linesOf, selectedLines, selectedRange } from './lines.ts';

// For each line that a browser changes by itself, it goes through the whole text again. With thousands of lines this
// takes minutes.

const fewLines = 50;

// Measured: 700 lines in a text of 700 take about two seconds, and so do 50 in one of 10,000.
const mostWork = 500_000;

/** Whether the browser would take more than two seconds to format the selected words. */
export const isSlowToFormat = (text: HTMLElement): boolean =>
  selectedLines(text).length * linesOf(text).length > mostWork;

/** To be called before the browser replaces the selection. Removes the lines that lie whole within a long one. */
export function shortenSelection(text: HTMLElement): void {
  if (selectedRange(text)?.collapsed) return;
  const lines = selectedLines(text);
  const last = lines.at(-1);
  if (!last || lines.length <= fewLines) return;
  for (const line of lines.slice(1, -1)) if (!line.contains(last)) line.remove();
}
