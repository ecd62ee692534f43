import './spoken.css';
import { buildElement, makeSpan, setChildren } from './element.ts';

const drawnMs = 150;
const spokenMs = 5_000;

/** Reads words out: `wordsOf` is asked for them once the change that they tell of is drawn. */
type Voice = (wordsOf: () => string | false | null | undefined) => void;

/** Gives a place from which words are read out; the newest take the place of those that were not said yet. */
export function makeVoice(): Voice {
  let place: HTMLElement | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (wordsOf) => {
    // What comes into the page together with its words is not read out everywhere.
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
      // Nobody is to come upon it later, reading on.
      timer = setTimeout(() => say(), spokenMs);
    }, drawnMs);
  };
}

/** Tells those who have the page read out what others see at a glance. */
export const sayAloud = makeVoice();

/** Where one of several things stands among them. */
export function placeAmong(things: readonly Element[], thing: Element): string {
  return `${things.indexOf(thing) + 1} of ${things.length}`;
}
