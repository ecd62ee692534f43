import { noteRead, Reads, Remembered, surroundings } from '#foundation/reads.ts';
import { isPlain, matchesTrace, type Trace, traceOf } from '#foundation/value-trace.ts';
import { makeDiv } from './element.ts';
import { redrawPart } from './focus.ts';
import { followChanges, isHeldByWriting } from './following.ts';

// A screen is drawn from the top. Its parts remember what they have read: after a change of the plan only those are
// drawn again that have read something of it, each where it stands.

type Drawn = HTMLElement | undefined;
type Callback = (...given: never[]) => unknown;

/** Marks what is still to be drawn, or to be drawn again, once it comes near what the window shows. */
const waitingMark = 'data-waits';

/** The part that is being drawn. */
let drawing: Part | undefined;

function freeName(taken: ReadonlyMap<string, unknown>, key: string): string {
  let name = key;
  for (let count = 2; taken.has(name); count++) name = `${key}\n${count}`;
  return name;
}

/**
 * Puts an element in the place of another. It comes first and then the other goes: that one may hold the focus, and the
 * browser lays the page out as it takes such an element away. What was kept of it would be missing, and a page that is
 * shorter for a moment is no longer scrolled to where it was.
 */
function takePlaceOf(last: HTMLElement, next: HTMLElement): void {
  last.before(next);
  last.remove();
}

class Part {
  readonly screen: Screen;
  element: Drawn;
  /** Whether its surroundings have to be drawn again, because they go by something that is no longer so. */
  isUnlikeBefore = false;

  #draw: () => Drawn = () => undefined;
  #outline: (element: HTMLElement) => unknown = () => undefined;
  #outlined: Trace = [];
  #reads: Reads[] | undefined;
  #drawings = 0;

  /** What belongs to it, by key; and what has belonged to it when it was last drawn, to be taken over from there. */
  #parts = new Map<string, Part>();
  #standing = new Map<string, unknown>();
  #lastParts = new Map<string, Part>();
  #lastStanding = new Map<string, unknown>();

  /** Whether it is near what the window shows, for a part that is drawn only there; undefined until that is known. */
  isNear: boolean | undefined;
  #waits = false;

  /** What it is drawn from, and what that was when it was drawn. */
  #given: readonly unknown[] = [];
  #givenThen: Trace = traceOf([]);
  readonly #forwards = new Map<string, { newest: Callback; forward: Callback }>();

  /** The part that it belongs to. */
  readonly #around: Part | undefined;

  constructor(screen: Screen, around?: Part) {
    this.screen = screen;
    this.#around = around;
  }

  /** Draws it, whatever has changed. */
  run(draw = this.#draw, outline = this.#outline): Drawn {
    this.#draw = draw;
    this.#outline = outline;
    this.#drawings += 1;
    this.#waits = false;
    this.#reads = undefined;
    [this.#lastParts, this.#parts] = [this.#parts, new Map()];
    [this.#lastStanding, this.#standing] = [this.#standing, new Map()];
    const { result, reads } = Reads.of(() => {
      noteRead(surroundings);
      return this.#within(draw);
    });
    this.#reads = [reads];
    for (const [name, part] of this.#lastParts) if (this.#parts.get(name) !== part) part.#leave();
    this.#lastParts.clear();
    this.#lastStanding.clear();
    this.element = result;
    this.#noteOutline();
    return result;
  }

  /** Nobody draws it any more, nor anything in it. */
  #leave(): void {
    this.screen.unwatch(this);
    for (const part of this.#parts.values()) part.#leave();
  }

  #noteOutline(): void {
    const outline = this.element ? [this.#outline(this.element)] : [];
    this.isUnlikeBefore = !matchesTrace(outline, this.#outlined);
    if (this.isUnlikeBefore) this.#outlined = traceOf(outline);
  }

  #within<Result>(work: () => Result): Result {
    const outer = drawing;
    drawing = this;
    try {
      return work();
    } finally {
      drawing = outer;
    }
  }

  later(work: () => void): () => void {
    const drawings = this.#drawings;
    return () => {
      if (drawings === this.#drawings) this.#reads?.push(Reads.of(() => this.#within(work)).reads);
    };
  }

  partOf(key: string): Part {
    const name = freeName(this.#parts, key);
    const part = this.#lastParts.get(name) ?? new Part(this.screen, this);
    this.#parts.set(name, part);
    return part;
  }

  standing<Value>(key: string, make: () => Value): Value {
    const name = freeName(this.#standing, key);
    const value = this.#lastStanding.has(name) ? (this.#lastStanding.get(name) as Value) : make();
    this.#standing.set(name, value);
    return value;
  }

  /** Draws it only when it is given something else than last time, or when something has changed that it has read. */
  keep<Given extends readonly unknown[]>(given: Given, draw: (...given: Given) => Drawn): Drawn {
    this.#given = given.map((value, at) => this.#withForwards(value, String(at)));
    if (this.#isGood) {
      this.refresh();
      return this.element;
    }
    this.#givenThen = traceOf(this.#given);
    return this.run(() => draw(...(this.#given as unknown as Given)));
  }

  /** Draws it if it is near; otherwise it is left as it is until it comes near, or as an empty place. */
  runNear(draw: () => HTMLElement, place: () => HTMLElement, isLikelyNear: boolean): HTMLElement {
    const last = this.element;
    this.#draw = draw;
    const element =
      (this.isNear ?? isLikelyNear) ? (this.run(draw) as HTMLElement) : this.#wait(last ?? place());
    this.screen.watch(this, last);
    return element;
  }

  #wait(element: HTMLElement): HTMLElement {
    this.element = element;
    this.#waits = true;
    element.toggleAttribute(waitingMark, true);
    return element;
  }

  /** Draws what has waited for it to come near. */
  catchUp(): void {
    const last = this.element;
    if (!this.#waits || !last) return;
    last.removeAttribute(waitingMark);
    this.#replace(last);
    // What hides it for a while goes by its place.
    if (this.element) this.element.hidden ||= last.hidden;
    this.screen.watch(this, last);
  }

  get #isGood(): boolean {
    return this.#reads?.every(({ hold }) => hold) === true && matchesTrace(this.#given, this.#givenThen);
  }

  /** Does some work that changes only what is shown in it already: it is not drawn again for that, nor is what lies around. */
  keepThrough<Result>(work: () => Result): Result {
    const good: Part[] = [];
    for (let at: Part | undefined = this; at; at = at.#around) if (at.#isGood) good.push(at);
    const result = work();
    for (const each of good) {
      for (const reads of each.#reads ?? []) reads.renew();
      each.#givenThen = traceOf(each.#given);
    }
    return result;
  }

  /** Functions stay the same and call the newest, so that a part that is kept never calls an old one. */
  #withForwards(value: unknown, path: string): unknown {
    if (typeof value === 'function') return this.#forward(value as Callback, path);
    if (!isPlain(value)) return value;
    const forwards = Object.entries(value).flatMap(([name, field]) =>
      typeof field === 'function' ? [[name, this.#forward(field as Callback, `${path}.${name}`)]] : [],
    );
    return forwards.length > 0 ? { ...value, ...Object.fromEntries(forwards) } : value;
  }

  #forward(newest: Callback, path: string): Callback {
    const known = this.#forwards.get(path);
    if (known) {
      known.newest = newest;
      return known.forward;
    }
    const entry = { newest, forward: (...given: never[]) => entry.newest(...given) };
    this.#forwards.set(path, entry);
    return entry.forward;
  }

  /** Draws again what has changed in it, where that stands. */
  refresh(): void {
    this.isUnlikeBefore = false;
    if (this.#waits) return;
    const { element: last } = this;
    if (this.#isGood && this.#refreshParts()) {
      // One of its parts may be all there is of it.
      if (this.element !== last) this.#noteOutline();
    } else if (this.isNear === false && last) this.#wait(last);
    else if (!isHeldByWriting(last)) this.#replace(last);
    if (this.isNear !== undefined) this.screen.watch(this, last);
  }

  #replace(last: Drawn): void {
    this.#givenThen = traceOf(this.#given);
    const draw = () => {
      const next = this.run();
      if (next === last) return;
      if (next && last?.parentNode) takePlaceOf(last, next);
      else this.isUnlikeBefore = true;
    };
    const drawWithFocus = () => {
      if (last?.contains(document.activeElement)) this.screen.passFocusOn(draw);
      else draw();
    };
    if (this.#around) drawWithFocus();
    else this.screen.replaceAll(drawWithFocus);
  }

  /** Whether it could stay as it is around its parts. */
  #refreshParts(): boolean {
    for (const part of this.#parts.values()) {
      const { element: last } = part;
      part.refresh();
      if (part.isUnlikeBefore) return false;
      if (last && this.element === last) this.element = part.element;
    }
    return true;
  }
}

/** How far from what the window shows something is drawn already; inside of what scrolls by itself as well. */
const nearness = { rootMargin: '300px 150px', scrollMargin: '300px 150px' };
const portionMs = 8;
const watched = new WeakMap<Element, Part>();

/** Draws now what waits to come near the window, where `isNeeded` picks its element. */
export function drawWaiting(isNeeded: (element: Element) => boolean, root: ParentNode = document): void {
  for (const element of root.querySelectorAll(`[${waitingMark}]`)) {
    const part = isNeeded(element) ? watched.get(element) : undefined;
    part?.catchUp();
    // Something of it may wait as well.
    if (part?.element) drawWaiting(isNeeded, part.element);
  }
}

/** A region of the screen that is drawn in parts. */
export class Screen {
  readonly #root = new Part(this);
  readonly #place: HTMLElement;
  /** How often all of it was drawn anew. */
  redraws = 0;
  readonly #due = new Set<Part>();
  readonly #observer = new IntersectionObserver((entries) => this.#note(entries), nearness);

  /** Puts something else in the place of all of it, and keeps what that would lose, such as how far it was scrolled. */
  readonly replaceAll: (draw: () => void) => void;

  constructor(place: HTMLElement, replaceAll = (draw: () => void) => draw()) {
    this.#place = place;
    this.replaceAll = replaceAll;
  }

  /** Draws all of it anew but for what is kept. */
  draw(draw: () => HTMLElement): HTMLElement {
    this.redraws += 1;
    return this.#root.run(draw) as HTMLElement;
  }

  /** Draws again what has changed, where it stands; tells whether that was enough. */
  refresh(): boolean {
    this.#root.refresh();
    return !this.#root.isUnlikeBefore;
  }

  /** Keeps an eye on whether a part is near what the window shows. */
  watch(part: Part, last: Drawn): void {
    if (part.element === last) return;
    if (last) this.#observer.unobserve(last);
    if (!part.element) return;
    watched.set(part.element, part);
    this.#observer.observe(part.element);
  }

  unwatch(part: Part): void {
    if (!part.element || watched.get(part.element) !== part) return;
    this.#observer.unobserve(part.element);
    this.#due.delete(part);
  }

  /** Ends it: the browser would keep all that it has drawn for as long as it is watched. */
  end(): void {
    this.#observer.disconnect();
    this.#due.clear();
  }

  #note(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      const part = watched.get(target);
      if (!part || part.element !== target) continue;
      part.isNear = isIntersecting;
      if (isIntersecting) this.#due.add(part);
    }
    this.#drawDue();
  }

  /** A few at a time, so that nobody waits for them. */
  #drawDue(): void {
    const until = performance.now() + portionMs;
    for (const part of this.#due) {
      if (performance.now() > until) {
        setTimeout(() => this.#drawDue());
        return;
      }
      this.#due.delete(part);
      part.catchUp();
    }
  }

  /** Draws a part that holds the focus, which then goes to what took the place of the control that had it. */
  passFocusOn(draw: () => void): void {
    redrawPart(this.#place, draw);
  }
}

/**
 * Has an element filled by `fill` now, and again whenever something changes that this has read, for as long as it stands on
 * the page. Parts of it are drawn by themselves. Gives what fills it whatever has changed.
 */
export function keepFilled(place: HTMLElement, fill: () => void): () => void {
  const drawScreen = () => {
    screen.draw(() => {
      fill();
      return place;
    });
  };
  const fillAll = () => {
    follower.begin();
    if (place.contains(document.activeElement)) redrawPart(place, drawScreen);
    else drawScreen();
  };
  const follow = () => {
    if (!screen.refresh()) fillAll();
  };
  const screen = new Screen(place);
  const follower = followChanges(place, follow, () => screen.end());
  fillAll();
  return fillAll;
}

/** A div that shows what is drawn, and follows it for as long as it stands on the page. */
export function followedDiv(className: string, draw: () => readonly ChildNode[]): HTMLDivElement {
  const div = makeDiv(className);
  keepFilled(div, () => placeChildren(div, draw()));
  return div;
}

/**
 * A part of a screen. After a change of the plan it is drawn again, alone and where it stands, if it has read something
 * that changed; a redraw of all around it draws it as well. `outline` gives what its surroundings go by: they are drawn
 * again when that changes, and when the part has come to nothing or comes of nothing.
 */
export function part<Element extends Drawn>(
  key: string,
  draw: () => Element,
  outline?: (element: HTMLElement) => unknown,
): Element {
  return (drawing ? drawing.partOf(key).run(draw, outline ?? (() => undefined)) : draw()) as Element;
}

/**
 * A part that is drawn once it comes near what the window shows, and after a change only while it is there. Until it was
 * drawn for the first time, an empty element keeps its place. What is likely to be near from the start is drawn at once.
 */
export function nearPart(
  key: string,
  isLikelyNear: boolean,
  draw: () => HTMLElement,
  place: () => HTMLElement,
): HTMLElement {
  return drawing ? drawing.partOf(key).runNear(draw, place, isLikelyNear) : draw();
}

/**
 * A part that stays as it is while the one around it follows a change of the plan, unless it has read something of that
 * itself, or one of its `facts` is another: plain data that says all else that it is drawn from.
 */
export function settledPart<Element extends Drawn>(
  key: string,
  facts: unknown,
  draw: () => Element,
): Element {
  if (!drawing) return draw();
  const { redraws } = drawing.screen;
  return drawing.partOf(key).keep<[number, unknown]>([redraws, facts], draw) as Element;
}

let keptKinds = 0;

/**
 * Makes a part that is drawn again only when it is given something else, or when something of the plan has changed that
 * it has read; otherwise it gives back its last element. So it is drawn from what it is given and from the plan, and
 * from nothing else: plain data, the store, and functions that it calls when something is pressed, not while it is
 * drawn. Nobody changes its element afterwards. `keyOf` tells those apart that stand in the same part. One that fails
 * takes nothing else of the screen with it.
 */
export function kept<Draw extends (...given: never[]) => Drawn>(
  keyOf: (...given: Parameters<Draw>) => string,
  draw: Draw,
): Draw {
  keptKinds += 1;
  const kind = keptKinds;
  const drawOrTell = (...given: Parameters<Draw>): Drawn => {
    try {
      return draw(...given);
    } catch (error) {
      reportError(error);
      return makeDiv('', 'This could not be shown.');
    }
  };
  const keep = (...given: Parameters<Draw>) =>
    drawing ? drawing.partOf(`${kind} ${keyOf(...given)}`).keep(given, drawOrTell) : drawOrTell(...given);
  return keep as Draw;
}

/**
 * A div of the part that is being drawn, which stays through its redraws: only children that differ are touched. `bind`
 * gives it its listeners, once; they go by nothing that may change.
 */
export function standingDiv(
  className: string,
  children?: readonly ChildNode[],
  bind?: (element: HTMLDivElement) => void,
): HTMLDivElement {
  const make = () => {
    const element = makeDiv(className);
    bind?.(element);
    return element;
  };
  const element = drawing ? drawing.standing(className, make) : make();
  if (children) placeChildren(element, children);
  return element;
}

/**
 * What the part that is being drawn remembers from one drawing to the next: whether something in it is unfolded, say. It
 * is forgotten when a drawing has no use for it.
 */
export function ownState<Value>(key: string, first: Value): Remembered<Value> {
  const make = () => new Remembered(first);
  return drawing ? drawing.standing(`state ${key}`, make) : make();
}

/**
 * Makes of what stores something that the part being drawn shows already, such as a text that is being written there, what
 * has that part stay as it is. All others follow.
 */
export function storingShown<Given extends unknown[], Result>(
  store: (...given: Given) => Result,
): (...given: Given) => Result {
  const shownIn = drawing;
  return (...given) => (shownIn ? shownIn.keepThrough(() => store(...given)) : store(...given));
}

/** Has something that is drawn later belong to the part that is being drawn; nothing comes of it when that is drawn again first. */
export function later(draw: () => void): () => void {
  return drawing ? drawing.later(draw) : draw;
}

/** Puts children in the place of others; those that stay are not touched. */
export function placeChildren(parent: HTMLElement, children: readonly ChildNode[]): void {
  const staying = new Set<ChildNode>(children);
  let at = parent.firstChild;
  for (const child of children) {
    while (at && at !== child && !staying.has(at)) {
      const next = at.nextSibling;
      at.remove();
      at = next;
    }
    if (at && at !== child && at.nextSibling === child) {
      // This one comes later.
      at.remove();
      at = child;
    }
    if (at === child) at = child.nextSibling;
    else parent.insertBefore(child, at);
  }
  while (at) {
    const next = at.nextSibling;
    at.remove();
    at = next;
  }
}
