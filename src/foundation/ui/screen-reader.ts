import './screen-reader.css';
import { buildElement, makeSpan, setChildren } from './element.ts';

const drawnMs = 150;
const spokenMs = 5_000;

/**
 * Has screen readers read out a text. `wordsOf` returns the text, and is called after the change that it describes has
 * been drawn.
 */
type Voice = (wordsOf: () => string | false | null | undefined) => void;

/** Creates a voice. If several texts are given in a short time, only the last one is read out. */
export function makeVoice(): Voice {
  let place: HTMLElement | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (wordsOf) => {
    // Some screen readers don't read out text that is added to the page together with its element.
    if (!place?.isConnected) {
      place = buildElement('div', { class: 'spoken', role: 'status' });
      document.body.append(place);
    }
    const spoken = place;
    const say = (words?: string | false | null) => setChildren(spoken, words && makeSpan('', words));
    say();
    clearTimeout(timer);
    timer = setTimeout(() => {
      say(wordsOf());
      // The text is removed, so that nobody comes across it later when reading the page.
      timer = setTimeout(() => say(), spokenMs);
    }, drawnMs);
  };
}

/** Tells screen reader users what others see at a glance. */
export const sayAloud = makeVoice();

/** The position of an element among others, such as "2 of 5". */
export function placeAmong(things: readonly Element[], thing: Element): string {
  const count = (some: readonly Element[]) =>
    some.reduce((sum, each) => sum + Number(each.getAttribute('data-undrawn-rows') ?? 1), 0);
  return `${count(things.slice(0, things.indexOf(thing))) + 1} of ${count(things)}`;
}

/**
 * The position of a row among all rows of a list. An element with the attribute `data-undrawn-rows` stands for that
 * many rows that aren't drawn yet.
 */
export function placeInRows(list: Element, rowSelector: string, row: Element): string {
  return placeAmong([...list.querySelectorAll(`${rowSelector}, [data-undrawn-rows]`)], row);
}
