import { setTimeout as wait } from 'node:timers/promises';
import { Desk } from './desk.ts';
import { type BrowserOptions, type Driver, type Engine, engines } from './drivers.ts';

/** Where something is on the screen. */
interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A point of something, as parts of its width and height. */
type Part = readonly [number, number];
const middle: Part = [0.5, 0.5];

/**
 * Finds something that can be seen and takes presses, by its name or text, or by a selector that begins with a dot or a
 * bracket. In `Milk › Mark done`, the second is looked for in the first. Of several, the last is in front. Runs in the
 * page.
 */
function findBox(path: string): Box | undefined {
  const controls =
    'button, a, input, select, textarea, summary, label, h1, h2, h3, [role], [aria-label], [contenteditable], [tabindex]';
  const nameOf = (element: HTMLElement) => {
    const label = document.getElementById(element.getAttribute('aria-labelledby') ?? '');
    const name =
      element.ariaLabel || (label ?? element).textContent || (element as HTMLInputElement).placeholder;
    return (name ?? '').replace(/\s+/g, ' ').trim();
  };
  let places = [document.documentElement];
  for (const wanted of path.split(' › ')) {
    const isSelector = /^[.[]/.test(wanted);
    const isMeant = (element: HTMLElement) =>
      element.checkVisibility({ visibilityProperty: true }) &&
      getComputedStyle(element).pointerEvents !== 'none' &&
      (isSelector || nameOf(element) === wanted);
    places = places.flatMap((place) =>
      [...place.querySelectorAll<HTMLElement>(isSelector ? wanted : controls)].filter(isMeant),
    );
  }
  const found = places.at(-1);
  if (!found) return undefined;
  found.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
  const { x, y, width, height } = found.getBoundingClientRect();
  return { x, y, width, height };
}

/** Where the page is, what has the focus, and the words that can be seen, and those just written. Runs in the page. */
function readPage(): { place: string; focus: string; words: string } {
  const focused = document.activeElement as HTMLInputElement | null;
  return {
    place: location.hash || location.pathname,
    focus: focused?.ariaLabel || focused?.id || focused?.localName || 'nothing',
    // biome-ignore lint/performance/useDomNodeTextContent: the text content has scripts and hidden words, too.
    words: `${document.body.innerText} ${focused?.value ?? ''}`.replace(/\s+/g, ' '),
  };
}

// Much can run at once on a slow machine: time runs out only for what hangs.
const patienceMs = 60_000;

/** Somebody at a browser, with a real mouse and keyboard. */
export class Person {
  readonly desk: Desk;
  readonly #driver: Driver;
  readonly #site: string;

  private constructor(desk: Desk, driver: Driver, site: string) {
    this.desk = desk;
    this.#driver = driver;
    this.#site = site;
  }

  static async sitDown(
    engine: Engine,
    site: string,
    { width = 1280, height = 800, ...options }: BrowserOptions & { width?: number; height?: number } = {},
  ): Promise<Person> {
    const desk = await Desk.open(width, height);
    return new Person(desk, await engines[engine](desk, options), site);
  }

  async leave(): Promise<void> {
    await this.#driver.close();
    this.desk.close();
  }

  /** Opens a page of the application in this tab. */
  async open(path: string): Promise<void> {
    await this.#driver.goto(new URL(path, this.#site).href);
  }

  /** Returns to the page that was open before in this tab. */
  async back(): Promise<void> {
    await this.#driver.back();
  }

  /** Gives the device what it has stored from earlier visits. */
  async remember(stored: Record<string, string>): Promise<void> {
    await this.open('/terms');
    await this.run((stored) => void Object.assign(localStorage, stored), stored);
  }

  /** Closes the tab, whatever is going on there, and opens a page in a new one. */
  async openAnew(path: string): Promise<void> {
    await this.#driver.changeTab();
    await this.open(path);
  }

  /** Runs a function in the page. It can only use what it is given. */
  run<Given extends unknown[], Result>(
    work: (...given: Given) => Result | Promise<Result>,
    ...given: Given
  ): Promise<Result> {
    return this.#driver.evaluate(`(${work})(...${JSON.stringify(given)})`) as Promise<Result>;
  }

  /** Waits until something is there and doesn't move any more. Returns a point of it. */
  async find(wanted: string, [across, down]: Part = middle): Promise<[number, number]> {
    let before = '';
    const { x, y, width, height } = await this.#waitFor(async () => {
      const last = before;
      const box = await this.run(findBox, wanted);
      before = JSON.stringify(box);
      return before === last ? (box ?? undefined) : undefined;
    }, wanted);
    return [Math.round(x + width * across), Math.round(y + height * down)];
  }

  /** Moves the mouse to something and presses there, as often as told. */
  async press(wanted: string | readonly [number, number], { times = 1, part = middle } = {}): Promise<void> {
    const [x, y] = typeof wanted === 'string' ? await this.find(wanted, part) : wanted;
    const click = ['mousedown', 1, 'sleep', 0.06, 'mouseup', 1];
    const clicks = Array.from({ length: times }, (_, at) => (at ? ['sleep', 0.09, ...click] : click)).flat();
    await this.desk.hand(
      'mousemove',
      x - 3,
      y - 2,
      'sleep',
      0.02,
      'mousemove',
      x,
      y,
      'sleep',
      0.05,
      ...clicks,
    );
  }

  /** Drags something with the mouse and drops it at a point of something else. */
  async drag(
    from: string | readonly [number, number],
    to: string | readonly [number, number],
    part: Part = middle,
  ): Promise<void> {
    const [x, y] = typeof from === 'string' ? await this.find(from) : from;
    const [toX, toY] = typeof to === 'string' ? await this.find(to, part) : to;
    const steps = Array.from({ length: 20 }, (_, at) => {
      const way = (at + 1) / 20;
      const point = [Math.round(x + (toX - x) * way), Math.round(y + (toY - y) * way)];
      return ['mousemove', ...point, 'sleep', 0.025];
    });
    await this.desk.hand('mousemove', x, y, 'sleep', 0.08, 'mousedown', 1, 'sleep', 0.08);
    // A hand is never quite still: with its last moves, browsers learn whether something can be dropped there.
    const last = [toX + 1, toX].map((x) => ['mousemove', x, toY]);
    for (const way of [steps.slice(0, 1), steps.slice(1), ...last.map((move) => [move])]) {
      await this.desk.hand(...way.flat());
      // Otherwise a browser on a busy machine would drop things before it has followed the hand.
      await this.run(() => new Promise((followed) => setTimeout(followed, 150)));
    }
    await this.desk.hand('mouseup', 1);
  }

  async type(text: string): Promise<void> {
    await this.desk.hand('type', '--delay', 15, '--', text);
  }

  /** Presses keys one after another, such as `Return` or `ctrl+b`. */
  async keys(...names: string[]): Promise<void> {
    await this.desk.hand('key', '--delay', 20, ...names);
  }

  /** Waits until the page has handled all presses so far: a key that does nothing comes after them. */
  async rest(): Promise<void> {
    await this.run(() => {
      const { dataset } = document.documentElement;
      dataset.waits = '';
      window.onkeyup = ({ key }) => key === 'Pause' && delete dataset.waits;
    });
    await this.keys('Pause');
    await this.until('The end of the presses', () => document.documentElement.dataset.waits === undefined);
  }

  /** Waits until something is so on the page. `what` says in a failure what that is. */
  async until<Given extends unknown[]>(
    what: string,
    isSo: (...given: Given) => boolean,
    ...given: Given
  ): Promise<void> {
    await this.#waitFor(async () => (await this.run(isSo, ...given)) || undefined, what);
  }

  /** Waits until words can be seen on the page, or in the field that has the focus. */
  async see(words: string): Promise<void> {
    const isThere = async () => (await this.run(readPage)).words.includes(words) || undefined;
    await this.#waitFor(isThere, words);
  }

  /** Asks again and again until there is an answer. Some browsers say null where a function in the page returns nothing. */
  async #waitFor<Answer>(ask: () => Promise<Answer | null | undefined>, what: string): Promise<Answer> {
    const end = Date.now() + patienceMs;
    while (Date.now() < end) {
      // The page can be just about to give way to the next one.
      const answer = await ask().catch(() => undefined);
      if (answer !== undefined && answer !== null) return answer;
      await wait(50);
    }
    const { place, focus, words } = await this.run(readPage);
    throw new Error(
      `“${what}” can't be seen on ${place}. The focus is on “${focus}”. There is: ${words.slice(-600)}`,
    );
  }
}
