/**
 * What a control stands for: a redraw makes other elements, and finds the control again by the record it belongs to
 * and by what it is called there. An element that shows a record says so: `dataset: { record: 'task:t-1' }`.
 */
export interface ControlIdentity {
  readonly control: HTMLElement;
  /** What is drawn anew, and stays itself. */
  readonly root: HTMLElement;
  /** The records that it lies in, the nearest first. */
  readonly records: readonly string[];
  /**
   * What would take the place of the nearest record if that went: those that followed it, then those before it. None for
   * whoever points at things: the next key would press what they have not looked at.
   */
  readonly nextRecords: readonly string[];
  readonly name: string;
  /** Its place among all that are called alike there, and how many these are. */
  readonly amongNamesakes: Place;
  /** Its place among all that look alike there: a control may be called otherwise after it was pressed. */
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

/** The records of the same kind beside the nearest one. */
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

/** What a control is called, within the group that has a name of its own. */
function nameOf(control: HTMLElement): string {
  const { ariaLabel, title, textContent } = control;
  const field = control instanceof HTMLInputElement ? control : undefined;
  const name = ariaLabel || field?.labels?.[0]?.textContent || field?.placeholder || title || textContent;
  return `${control.parentElement?.closest('[role="group"]')?.ariaLabel ?? ''}\n${name}`;
}

/** The controls of a record, or of none, that look like one. */
function peersOf(control: HTMLElement, place: Element, record: string | undefined): HTMLElement[] {
  // The first class says what a control is, the others which state it is in.
  const [look] = control.classList;
  const alike = place.querySelectorAll<HTMLElement>(control.localName + (look ? `.${CSS.escape(look)}` : ''));
  return [...alike].filter((each) => recordOf(each) === record);
}

function placeIn(controls: readonly HTMLElement[], control: HTMLElement): Place {
  return { at: controls.indexOf(control), count: controls.length };
}

/** Notes what a control within an element stands for, to find it after a redraw. */
export function identify(control: HTMLElement, root: HTMLElement): ControlIdentity {
  const record = recordOf(control);
  const name = nameOf(control);
  const peers = peersOf(control, control.closest(recordSelector) ?? root, record);
  return {
    control,
    root,
    records: recordsAround(control, root),
    nextRecords: control.matches(':focus-visible') ? recordsBeside(control, root) : [],
    name,
    amongNamesakes: placeIn(
      peers.filter((peer) => nameOf(peer) === name),
      control,
    ),
    amongPeers: placeIn(peers, control),
  };
}

/** The control in a place that stands for the same. One of several is known only while none of them has gone. */
function controlIn(place: Element, { control, name, ...identity }: ControlIdentity): HTMLElement | undefined {
  const { amongNamesakes, amongPeers } = identity;
  const peers = peersOf(control, place, recordOf(place));
  const namesakes = peers.filter((peer) => nameOf(peer) === name);
  if (namesakes.length === amongNamesakes.count) return namesakes[amongNamesakes.at];
  return peers.length === amongPeers.count ? peers[amongPeers.at] : undefined;
}

/** The element that shows the record of a level, where it was or elsewhere in the root. */
function recordElement(records: readonly string[], level: number, root: Element): Element | null {
  const record = records[level];
  if (record === undefined) return root;
  const around = recordElement(records, level + 1, root);
  return around?.querySelector(selectorOf(record)) ?? root.querySelector(selectorOf(record));
}

/** The control itself, or after a redraw the one that stands for the same; none when that is gone. */
export function standInFor(identity: ControlIdentity): HTMLElement | undefined {
  if (identity.control.isConnected) return identity.control;
  const place = recordElement(identity.records, 0, identity.root);
  return place ? controlIn(place, identity) : undefined;
}

/**
 * What may have the focus after a redraw in place of the control that had it, the best first: the control itself, the
 * one that stands for the same, the like of it in the record that took the place of its own; then what was around it.
 * Where that control can't be pressed any more, as at the end of a way, the Tab key goes on from beside it.
 */
export function* successorsOf(identity: ControlIdentity): Generator<HTMLElement> {
  const { control, root, records, nextRecords } = identity;
  if (root.contains(control)) yield control;
  const own = recordElement(records, 0, root);
  const around = recordElement(records, 1, root);
  const places = own ? [own] : nextRecords.map((record) => around?.querySelector(selectorOf(record)));
  for (const place of places) {
    const next = place && controlIn(place, identity);
    if (next) yield next;
    if (next?.matches(':disabled') && next.parentElement) yield next.parentElement;
  }
  for (const place of [own, around, root]) if (place instanceof HTMLElement) yield place;
}
