import { keepSelection, piecesOf, selectedPlaces } from './caret.ts';
import { endOf, selectedLines, selectedRange, type TextPosition } from './lines.ts';
import { noColour } from './tidy.ts';

// For each line that a browser changes by itself, it goes through the page again. With thousands of lines this takes
// minutes, so only the first and the last one are left to it, of which a part may be selected.

const fewLines = 50;

/** To be called before the browser replaces the selection. Removes the lines that lie whole within a long one. */
export function shortenSelection(text: HTMLElement): void {
  if (selectedRange(text)?.collapsed) return;
  const lines = selectedLines(text);
  const last = lines.at(-1);
  if (!last || lines.length <= fewLines) return;
  for (const line of lines.slice(1, -1)) if (!line.contains(last)) line.remove();
}

const textsOf = (line: HTMLElement): Text[] => piecesOf(line).filter((piece) => piece instanceof Text);

/** Replaces the elements around words by their contents, as far as the end of the line. */
function unwrap(line: HTMLElement, words: Text, names: string): void {
  for (let around = words.parentElement; around && around !== line; ) {
    const next = around.parentElement;
    if (around.matches(names)) around.replaceWith(...around.childNodes);
    around = next;
  }
}

function wrap(words: Text, name: string): HTMLElement {
  const element = document.createElement(name);
  words.replaceWith(element);
  element.append(words);
  return element;
}

/** Gives all words of a line a format, or takes it from them. Headings are bold anyway. */
function formatLine(line: HTMLElement, [name = '', other = name]: readonly string[], isOn: boolean): void {
  for (const words of textsOf(line)) {
    unwrap(line, words, `${name}, ${other}`);
    if (isOn && !(name === 'b' && line.matches('h1, h2, h3'))) wrap(words, name);
  }
}

const colours = ['color', 'background-color'] as const;

/** Gives all words of a line a colour or a highlight, or takes it from them. Each keeps the other one of these. */
function colourLine(line: HTMLElement, property: string, value: string): void {
  const painted = textsOf(line).map((words) => {
    const styles = colours.map((each) => {
      const span = words.parentElement?.closest<HTMLElement>(
        `span[style^="${each}:"], span[style*="; ${each}:"]`,
      );
      const former = span && line.contains(span) ? span.style.getPropertyValue(each) : '';
      return each === property ? value : former;
    });
    return [words, styles] as const;
  });
  for (const [words, styles] of painted) {
    unwrap(line, words, 'span');
    if (!styles.some(Boolean)) continue;
    const { style } = wrap(words, 'span');
    for (const [at, each] of colours.entries()) style.setProperty(each, styles[at] ?? '');
  }
}

const elements: Readonly<Record<string, readonly string[]>> = {
  bold: ['b', 'strong'],
  italic: ['i', 'em'],
  underline: ['u'],
  strikeThrough: ['s'],
};

/** Runs a formatting command of the browser on the selected words. */
export function formatSelection(text: HTMLElement, name: string, value = ''): void {
  const format = () => document.execCommand(name, false, value);
  const lines = selectedLines(text);
  const [first, last] = [lines[0], lines.at(-1)];
  const [start, end] = selectedPlaces(text) ?? [];
  if (lines.length <= fewLines || !first || !last || !start || !end) {
    format();
    return;
  }
  const names = elements[name];
  const isOn = names ? !document.queryCommandState(name) : value !== noColour;
  keepSelection(text, () => {
    for (const line of lines.slice(1, -1)) {
      if (names) formatLine(line, names, isOn);
      else colourLine(line, name === 'foreColor' ? 'color' : 'background-color', isOn ? value : '');
    }
    const ends: [from: TextPosition, to: TextPosition][] = [
      [first.contains(start[0]) ? start : [first, 0], endOf(first)],
      [[last, 0], last.contains(end[0]) ? end : endOf(last)],
    ];
    for (const [from, to] of ends) {
      getSelection()?.setBaseAndExtent(...from, ...to);
      // Words that are already as all will be would go back.
      if (document.queryCommandState(name) === isOn) format();
      format();
    }
  });
}
