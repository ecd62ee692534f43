/**
 * Identifies a control across redraws. A redraw replaces the elements, and the new control is found by the record that
 * it belongs to and by its name there. Elements that show a record are marked by `dataset: { record: 'task:t-1' }`.
 */
export interface ControlIdentity {
  readonly control: HTMLElement;
  /** The element whose content is redrawn. It stays the same. */
  readonly root: HTMLElement;
  /** The records that the control is in, from the inside out. */
  readonly records: readonly string[];
  /** The day that the control is on, where days are side by side. A habit is on each of them by the same record. */
  readonly day: string | undefined;
  /**
   * The records that may take the place of the innermost one if it disappears: those after it, then those before it.
   * Empty if the person uses a pointer: the next key would press something that they haven't looked at.
   */
  readonly nextRecords: readonly string[];
  readonly name: string;
  /** The position among the controls with the same name there, and their number. */
  readonly amongNamesakes: Place;
  /**
   * The position among the similar controls there, and their number. Needed because a press can change the name of a
   * control.
   */
  readonly amongPeers: Place;
}

interface Place {
  at: number;
  count: number;
}

const recordSelector = '[data-record]';
const mostNextRecords = 20;

const selectorOf = (record: string) => `[data-record="${CSS.escape(record)}"]`;

function recordOf(element: Element | null): string | undefined {
  return element?.closest<HTMLElement>(recordSelector)?.dataset.record;
}

function recordsAround(control: Element, root: Element): string[] {
  const records: string[] = [];
  for (let at = control.closest<HTMLElement>(recordSelector); at && at !== root && root.contains(at); ) {
    records.push(at.dataset.record ?? '');
    at = at.parentElement?.closest<HTMLElement>(recordSelector) ?? null;
  }
  return records;
}

/** The records of the same kind next to the innermost one. */
function recordsBeside(control: Element, root: Element): string[] {
  const own = control.closest<HTMLElement>(recordSelector);
  if (!own?.dataset.record || !root.contains(own)) return [];
  const [kind = ''] = own.dataset.record.split(':', 1);
  const around = own.parentElement?.closest<HTMLElement>(recordSelector) ?? root;
  const alike = [...around.querySelectorAll<HTMLElement>(`[data-record^="${CSS.escape(kind)}:"]`)];
  const at = alike.indexOf(own);
  const after = alike.slice(at + 1, at + 1 + mostNextRecords);
  const before = alike.slice(Math.max(0, at - mostNextRecords), at).reverse();
  return [...after, ...before].map(({ dataset }) => dataset.record ?? '');
}

/** The accessible name of a control, together with that of the group that it is in. */
export function nameOf(control: HTMLElement): string {
  const { ariaLabel, title, textContent } = control;
  const field = control instanceof HTMLInputElement ? control : undefined;
  const name = ariaLabel || field?.labels?.[0]?.textContent || field?.placeholder || title || textContent;
  return `${control.parentElement?.closest('[role="group"]')?.ariaLabel ?? ''}\n${name}`;
}

/** The controls in a place that look similar and belong to the same record, or to none. */
function peersOf(control: HTMLElement, place: Element, record: string | undefined): HTMLElement[] {
  // The first class is the type of a control, the others are its states.
  const [look] = control.classList;
  const alike = place.querySelectorAll<HTMLElement>(control.localName + (look ? `.${CSS.escape(look)}` : ''));
  return [...alike].filter((each) => recordOf(each) === record);
}

function placeIn(controls: readonly HTMLElement[], control: HTMLElement): Place {
  return { at: controls.indexOf(control), count: controls.length };
}

/** Remembers what identifies a control within an element, to find it again after a redraw. */
export function identify(control: HTMLElement, root: HTMLElement): ControlIdentity {
  const record = recordOf(control);
  const name = nameOf(control);
  const peers = peersOf(control, control.closest(recordSelector) ?? root, record);
  return {
    control,
    root,
    records: recordsAround(control, root),
    day: control.closest<HTMLElement>('[data-date]')?.dataset.date,
    nextRecords: control.matches(':focus-visible') ? recordsBeside(control, root) : [],
    name,
    amongNamesakes: placeIn(
      peers.filter((peer) => nameOf(peer) === name),
      control,
    ),
    amongPeers: placeIn(peers, control),
  };
}

/**
 * Finds the matching control in a place. If there are several similar ones, it can only be identified while their
 * number is the same.
 */
function controlIn(place: Element, { control, name, ...identity }: ControlIdentity): HTMLElement | undefined {
  const { amongNamesakes, amongPeers } = identity;
  const peers = peersOf(control, place, recordOf(place));
  const namesakes = peers.filter((peer) => nameOf(peer) === name);
  if (namesakes.length === amongNamesakes.count) return namesakes[amongNamesakes.at];
  return peers.length === amongPeers.count ? peers[amongPeers.at] : undefined;
}

/**
 * The element that shows the record at a level of nesting, preferably where it was before and on the same day, else
 * anywhere in the root.
 */
function recordElement(identity: ControlIdentity, level: number): Element | null {
  const { records, root, day } = identity;
  const record = records[level];
  if (record === undefined) return root;
  const around = recordElement(identity, level + 1);
  const selector = selectorOf(record);
  const onDay = day && around?.querySelector(`[data-date="${CSS.escape(day)}"] ${selector}`);
  return onDay || (around?.querySelector(selector) ?? root.querySelector(selector));
}

/** The control itself, or the one that has replaced it in a redraw. Undefined if there is none. */
export function standInFor(identity: ControlIdentity): HTMLElement | undefined {
  if (identity.control.isConnected) return identity.control;
  const place = recordElement(identity, 0);
  return place ? controlIn(place, identity) : undefined;
}

/**
 * The elements that may get the focus after a redraw, best first: the control itself, the one that has replaced it, and
 * the same control in the record that took the place of its own. Then come the elements around it. If the new control
 * is disabled, such as an arrow button at the end of a list, its parent comes next, so that Tab continues beside it.
 */
export function* successorsOf(identity: ControlIdentity): Generator<HTMLElement> {
  const { control, root, nextRecords } = identity;
  if (root.contains(control)) yield control;
  const own = recordElement(identity, 0);
  const around = recordElement(identity, 1);
  const places = own ? [own] : nextRecords.map((record) => around?.querySelector(selectorOf(record)));
  for (const place of places) {
    const next = place && controlIn(place, identity);
    if (next) yield next;
    if (next?.matches(':disabled') && next.parentElement) yield next.parentElement;
  }
  for (const place of [own, around, root]) if (place instanceof HTMLElement) yield place;
}
