import { isPlain, sameContent, snapshotOf } from '#foundation/plain-values.ts';
import { Reads, Signal, surroundings, track } from '#foundation/signals.ts';
import { makeDiv } from './element.ts';
import { redrawPart } from './focus.ts';
import { followChanges, isHeld } from './redraw.ts';

// A screen is drawn from the top, in nested parts. Each part remembers what it has read. After a change, only the parts
// that have read something of it are drawn again, each in its place.

type Drawn = HTMLElement | undefined;
type Callback = (...given: never[]) => unknown;

/** The attribute of an element that is drawn, or drawn again, only when it comes near the visible area. */
const waitingMark = 'data-waits';

/** The part that is being drawn now. */
let drawing: Part | undefined;

function freeName(taken: ReadonlyMap<string, unknown>, key: string): string {
  let name = key;
  for (let count = 2; taken.has(name); count++) name = `${key}\n${count}`;
  return name;
}

/**
 * Replaces an element. The new one is inserted before the old one is removed: removing an element that has the focus
 * makes the browser lay out the page, and if that page were shorter for a moment, it would lose its scroll position.
 * The browser must not keep the old one in its place on the screen meanwhile, because it would scroll down by the
 * height of the new one above it.
 */
function takePlaceOf(last: HTMLElement, next: HTMLElement): void {
  last.style.overflowAnchor = 'none';
  last.before(next);
  last.remove();
}

class Part {
  readonly screen: Screen;
  element: Drawn;
  /**
   * Whether the surrounding part has to be drawn again too, because something that it depends on has changed in this
   * one: its outline, or whether it has an element at all.
   */
  isUnlikeBefore = false;

  #draw: () => Drawn = () => undefined;
  #outline: (element: HTMLElement) => unknown = () => undefined;
  #outlined: unknown;
  #reads: Reads[] | undefined;
  #drawings = 0;

  /**
   * The nested parts and lasting values of this part by key, and those of its previous drawing, from which they are
   * taken over.
   */
  #parts = new Map<string, Part>();
  #standing = new Map<string, unknown>();
  #lastParts = new Map<string, Part>();
  #lastStanding = new Map<string, unknown>();

  /**
   * Whether the part is near the visible area. Only for parts that are drawn just there; undefined until the browser
   * has reported it.
   */
  isNear: boolean | undefined;
  #waits = false;
  /** Whether the part has to be drawn again in any case, because it was kept as it was when something had changed. */
  #isBehind = false;

  /** The arguments that the part is drawn from, and what they were at its last drawing. */
  #given: readonly unknown[] = [];
  #givenThen: unknown = [];
  readonly #forwards = new Map<string, { newest: Callback; forward: Callback }>();

  /** The surrounding part. */
  readonly #around: Part | undefined;

  constructor(screen: Screen, around?: Part) {
    this.screen = screen;
    this.#around = around;
  }

  /** Draws the part, whether or not anything has changed. */
  run(draw = this.#draw, outline = this.#outline): Drawn {
    this.#draw = draw;
    this.#outline = outline;
    this.#drawings += 1;
    this.#waits = false;
    this.#isBehind = false;
    this.#reads = undefined;
    [this.#lastParts, this.#parts] = [this.#parts, new Map()];
    [this.#lastStanding, this.#standing] = [this.#standing, new Map()];
    const { result, reads } = Reads.of(() => {
      track(surroundings);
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

  /** Called when the part is no longer drawn: neither it nor its nested parts are watched any more. */
  #leave(): void {
    this.screen.unwatch(this);
    for (const part of this.#parts.values()) part.#leave();
  }

  #noteOutline(): void {
    const outline = this.element ? [this.#outline(this.element)] : [];
    this.isUnlikeBefore = !sameContent(outline, this.#outlined);
    if (this.isUnlikeBefore) this.#outlined = snapshotOf(outline);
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

  /** Draws the part only if its arguments differ from last time, or if something that it has read has changed. */
  keep<Given extends readonly unknown[]>(given: Given, draw: (...given: Given) => Drawn): Drawn {
    this.#given = given.map((value, at) => this.#withForwards(value, String(at)));
    if (this.#isGood) {
      this.refresh();
      return this.element;
    }
    this.#givenThen = snapshotOf(this.#given);
    return this.run(() => draw(...(this.#given as unknown as Given)));
  }

  /**
   * Draws the part if it is near the visible area. Otherwise its old element stays until it comes near, or an empty
   * placeholder if it was never drawn.
   */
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

  /** Draws the part if it was waiting to come near the visible area. */
  catchUp(): void {
    const last = this.element;
    if (!this.#waits || !last) return;
    last.removeAttribute(waitingMark);
    this.#replace(last);
    // The element may have been hidden in the meantime, by code that knows only the element in this place.
    if (this.element) this.element.hidden ||= last.hidden;
    this.screen.watch(this, last);
  }

  get #isGood(): boolean {
    if (this.#isBehind || !this.#reads?.every(({ hold }) => hold)) return false;
    return sameContent(this.#given, this.#givenThen);
  }

  /**
   * Runs a function whose changes this part already shows, so neither the part nor its surroundings are drawn again for
   * them.
   */
  keepThrough<Result>(work: () => Result): Result {
    const good: Part[] = [];
    for (let at: Part | undefined = this; at; at = at.#around) if (at.#isGood) good.push(at);
    const result = work();
    for (const each of good) {
      for (const reads of each.#reads ?? []) reads.renew();
      each.#givenThen = snapshotOf(each.#given);
    }
    return result;
  }

  /**
   * Replaces functions by wrappers that stay the same and always call the newest function. So a part that isn't drawn
   * again never calls an outdated one.
   */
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

  /** Draws again what has changed in the part, in its place. */
  refresh(): void {
    this.isUnlikeBefore = false;
    if (this.#waits) return;
    const { element: last } = this;
    if (this.#isGood && this.#refreshParts()) {
      // The element of a nested part can also be the element of this one.
      if (this.element !== last) this.#noteOutline();
    } else if (this.isNear === false && last) this.#wait(last);
    else if (isHeld(last)) this.#refreshInPlace();
    else this.#replace(last);
    if (this.isNear !== undefined) this.screen.watch(this, last);
  }

  #replace(last: Drawn): void {
    this.#givenThen = snapshotOf(this.#given);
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

  /** Refreshes the nested parts, and returns whether this part can stay as it is around them. */
  #refreshParts(): boolean {
    for (const part of this.#parts.values()) if (!this.#refreshPart(part)) return false;
    return true;
  }

  #refreshPart(part: Part): boolean {
    const { element: last } = part;
    part.refresh();
    if (last && this.element === last) this.element = part.element ?? last;
    return !part.isUnlikeBefore;
  }

  /** Refreshes the nested parts, and leaves everything else for when the person has left the field. */
  #refreshInPlace(): void {
    this.#isBehind = true;
    for (const part of this.#parts.values()) this.#refreshPart(part);
  }
}

/** From which distance to the visible area parts are drawn, also within scrolling elements. */
const nearness = { rootMargin: '300px 150px', scrollMargin: '300px 150px' };
const portionMs = 8;
const watched = new WeakMap<Element, Part>();

/** Draws the waiting parts whose element `isNeeded` accepts, without waiting for them to come near the visible area. */
export function drawWaiting(isNeeded: (element: Element) => boolean, root: ParentNode = document): void {
  for (const element of root.querySelectorAll(`[${waitingMark}]`)) {
    const part = isNeeded(element) ? watched.get(element) : undefined;
    part?.catchUp();
    // Its nested parts may be waiting as well.
    if (part?.element) drawWaiting(isNeeded, part.element);
  }
}

// Paper shows the whole page, not only what is near the visible area.
globalThis.addEventListener?.('beforeprint', () => drawWaiting(() => true));

/** A region of the screen that is drawn in parts. */
export class Screen {
  readonly #root = new Part(this);
  readonly #place: HTMLElement;
  /** How often the whole region was drawn. */
  redraws = 0;
  readonly #due = new Set<Part>();
  readonly #observer = new IntersectionObserver((entries) => this.#note(entries), nearness);

  /** Wraps the replacement of the whole element, to restore what it would lose, such as the scroll position. */
  readonly replaceAll: (draw: () => void) => void;

  constructor(place: HTMLElement, replaceAll = (draw: () => void) => draw()) {
    this.#place = place;
    this.replaceAll = replaceAll;
  }

  /** Draws the whole region again, except for parts that are kept. */
  draw(draw: () => HTMLElement): HTMLElement {
    this.redraws += 1;
    return this.#root.run(draw) as HTMLElement;
  }

  /** Draws again what has changed, in its place. Returns false if the whole region has to be drawn instead. */
  refresh(): boolean {
    this.#root.refresh();
    return !this.#root.isUnlikeBefore;
  }

  /** Observes whether a part is near the visible area. */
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

  /** Stops observing. Otherwise the browser would keep every observed element in memory. */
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

  /** Draws a few parts at a time, so that the page can respond in between. */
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

  /** Draws a part that contains the focus, and then focuses the control that replaced the focused one. */
  passFocusOn(draw: () => void): void {
    redrawPart(this.#place, draw);
  }
}

/**
 * Fills an element with `fill` now, and again whenever something changes that `fill` has read, for as long as the
 * element is on the page. Nested parts are redrawn separately. Returns a function that fills the element even if
 * nothing has changed.
 */
export function effect(place: HTMLElement, fill: () => void): () => void {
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

/** A div with the drawn children. It follows changes for as long as it is on the page. */
export function followedDiv(className: string, draw: () => readonly ChildNode[]): HTMLDivElement {
  const div = makeDiv(className);
  effect(div, () => placeChildren(div, draw()));
  return div;
}

/**
 * A part of a screen. If something changes that it has read, it is redrawn alone, in its place. It is also redrawn with
 * its surroundings. `outline` returns plain data about the element that the surroundings depend on: they are redrawn
 * too if this data changes, and if the part gets an element or loses it.
 */
export function part<Element extends Drawn>(
  key: string,
  draw: () => Element,
  outline?: (element: HTMLElement) => unknown,
): Element {
  return (drawing ? drawing.partOf(key).run(draw, outline ?? (() => undefined)) : draw()) as Element;
}

/**
 * A part that is only drawn, and redrawn after changes, when it is near the visible area. Until its first drawing, the
 * empty element from `place` stands in for it. With `isLikelyNear` it is drawn at once.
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
 * A part that isn't redrawn together with its surroundings, only when something has changed that it has read itself, or
 * when `facts` differ. These are plain data and contain everything else that the part depends on.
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
 * Turns a drawing function into a part that is only redrawn when its arguments differ, or when something has changed
 * that it has read. Otherwise it returns its last element.
 *
 * So the function may depend on nothing but its arguments and the plan. Arguments are plain data, the store, and
 * functions that are called after a press, not while drawing. Nobody may change the returned element afterwards.
 * `keyOf` returns a key that is unique within the surrounding part. If drawing fails, a message takes its place, and
 * the rest of the screen is still drawn.
 */
export function memo<Draw extends (...given: never[]) => Drawn>(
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
 * A div that is reused whenever the part that is being drawn is redrawn. Only children that differ are replaced. `bind`
 * is called once to add listeners, so these must not depend on anything that can change.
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
 * State that the part being drawn keeps between redraws, for example whether a section is expanded. It is dropped when
 * a drawing doesn't ask for it.
 */
export function ownSignal<Value>(key: string, first: Value): Signal<Value> {
  const make = () => new Signal(first);
  return drawing ? drawing.standing(`state ${key}`, make) : make();
}

/**
 * Wraps a function that stores something which the part being drawn shows already, such as text that is being typed
 * there. That part isn't redrawn for the change, but all others are.
 */
export function storingShown<Given extends unknown[], Result>(
  store: (...given: Given) => Result,
): (...given: Given) => Result {
  const shownIn = drawing;
  return (...given) => (shownIn ? shownIn.keepThrough(() => store(...given)) : store(...given));
}

/**
 * Wraps a function that draws into the current part at a later time. The part then also follows what that function
 * reads. If the part is redrawn first, the function does nothing.
 */
export function laterInPart(draw: () => void): () => void {
  return drawing ? drawing.later(draw) : draw;
}

/** Replaces the children of an element, without touching those that stay. */
export function placeChildren(parent: HTMLElement, children: readonly ChildNode[]): void {
  const staying = new Set<ChildNode>(children);
  const { activeElement: focused } = document;
  const goesWith = (child: ChildNode) => !staying.has(child) && child.contains(focused);
  // If the focus got lost by removing its control, the browser would lay out the page while the children above are gone
  // already, and scroll by their height.
  if (focused instanceof HTMLElement && parent.contains(focused) && [...parent.childNodes].some(goesWith)) {
    focused.blur();
  }
  let at = parent.firstChild;
  for (const child of children) {
    while (at && at !== child && !staying.has(at)) {
      const next = at.nextSibling;
      at.remove();
      at = next;
    }
    if (at && at !== child && at.nextSibling === child) {
      // The old child is needed further on, and is inserted again there.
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
