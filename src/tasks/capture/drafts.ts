import { readSyncMeta } from '#cloud/sync-meta.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { DraftOfTabs } from '#foundation/draft-of-tabs.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { normalizeSketch } from '#plan/notes/sketch/sketches.ts';
import type { CreateKind } from '#shell/openers.ts';
import { ALL_KINDS } from './create-kinds.ts';
import type { NewEvent } from './new-item.ts';

const quickAddKey = 'orvane.quickadd.draft';

/** The time of an unfinished task or event, as far as the person has chosen it or pressed it on the calendar. */
export type DraftTime = Pick<NewEvent, 'place' | 'day' | 'start' | 'minutes' | 'allDay'>;

/** The unfinished content of the Create sheet. */
export interface CaptureDraft {
  kind: CreateKind;
  title: string;
  /** The goals that were saved before it, and wait for the first pillar. */
  savedGoals?: readonly string[] | undefined;
  /** When the title was typed, in milliseconds. */
  titleAt?: number;
  noteHtml: string;
  noteText: string;
  description: string;
  /** The time of a task or event, if it was pressed on the calendar or chosen. */
  time?: DraftTime | undefined;
  /** The id that was used in a failed attempt to create the event. */
  newId?: string | undefined;
  /** The sketch of a note, and whether it was shown instead of the text. */
  sketch?: Sketch | undefined;
  showsSketch?: boolean;
  /** Whether the person has started over since. It then no longer fills the sheet by itself. */
  isPast?: boolean;
  /** The id of the task or habit that was discarded. If it is in the plan again, there is nothing to offer. */
  discardedId?: string;
}

/** The titles of a draft, in one line. */
export const draftTitles = ({ savedGoals = [], title }: Pick<CaptureDraft, 'savedGoals' | 'title'>): string =>
  [...savedGoals, title].filter((each) => each.trim()).join(', ');

/** How the drafts are stored: the newest one, and with it those that it came after. */
interface StoredDrafts extends CaptureDraft {
  older?: readonly CaptureDraft[];
  /** Whether the newest one is still being written, in a sheet that is open. */
  isOpen?: boolean;
}

/** The number of drafts that are kept. */
const mostDrafts = 100;

/** The unfinished content of the small dialog for quick adding. */
export interface QuickAddDraft {
  kind: string;
  title: string;
  text: string;
}

/** Identifies the person whose plan is on this device. A draft is never offered to another person. */
export const draftOwner = (): string | undefined => readSyncMeta().planId;

const captureDraft = new DraftOfTabs<StoredDrafts>('orvane.capture.draft');

let isClosing = false;

/** Whether this page is being closed. Other tabs may then offer its draft. */
export const isPageClosing = (): boolean => isClosing;

const noteClosing = () => {
  isClosing = true;
  captureDraft.release();
};
// This comes before the listeners that save what is being typed.
globalThis.addEventListener?.('pagehide', noteClosing, { capture: true });
globalThis.addEventListener?.('pageshow', () => {
  isClosing = false;
});

/**
 * Reads the texts of a stored draft. Missing or invalid texts become empty. Undefined if all texts in `telling` are
 * blank, unless the draft has other content (`hasMore`).
 */
function readTexts<Name extends string>(
  stored: Readonly<Record<string, unknown>> | undefined,
  names: readonly Name[],
  telling: readonly Name[],
  hasMore = false,
): ({ kind: string } & Record<Name, string>) | undefined {
  const textOf = (name: string) => (typeof stored?.[name] === 'string' ? stored[name] : '');
  const texts = Object.fromEntries(names.map((name) => [name, textOf(name)])) as Record<Name, string>;
  return hasMore || telling.some((name) => texts[name].trim())
    ? { ...texts, kind: textOf('kind') }
    : undefined;
}

/** The fields of a stored time that are what they should be. */
function readDraftTime(stored: unknown): DraftTime | undefined {
  if (typeof stored !== 'object' || stored === null) return undefined;
  const types = {
    day: 'string',
    repeatsFrom: 'string',
    start: 'string',
    minutes: 'number',
    allDay: 'boolean',
  };
  const time = { ...stored } as Record<string, unknown>;
  const fields = Object.entries(types).filter(([name, type]) => typeof time[name] === type);
  const place = readDraftTime(time.place);
  return {
    ...Object.fromEntries(fields.map(([name]) => [name, time[name]])),
    ...(place?.day && { place: { ...place, day: place.day } }),
  };
}

function readGoals(stored: unknown): readonly string[] | undefined {
  const goals = Array.isArray(stored) ? stored.filter((each) => typeof each === 'string' && each.trim()) : [];
  return goals.length > 0 ? goals : undefined;
}

function readDraft(stored: Partial<CaptureDraft>): CaptureDraft | undefined {
  const telling = ['title', 'noteText', 'description'] as const;
  const { sketch: drawn, showsSketch, newId, titleAt, isPast, discardedId } = stored;
  const sketch = normalizeSketch(drawn);
  const savedGoals = readGoals(stored.savedGoals);
  const hasMore = sketch !== undefined || savedGoals !== undefined;
  const draft = readTexts({ ...stored }, ['noteHtml', ...telling], telling, hasMore);
  const kind = ALL_KINDS.find((each) => each === draft?.kind) ?? 'task';
  return (
    draft && {
      ...draft,
      kind,
      time: readDraftTime(stored.time),
      ...(savedGoals && { savedGoals }),
      ...(typeof titleAt === 'number' && { titleAt }),
      ...(typeof newId === 'string' && { newId }),
      ...(sketch && { sketch, showsSketch: showsSketch === true }),
      ...(isPast === true && { isPast }),
      ...(typeof discardedId === 'string' && { discardedId }),
    }
  );
}

/**
 * What was typed in the Create sheet but not added, the newest first. None while another tab is writing there.
 */
export function readCaptureDrafts(): CaptureDraft[] {
  const stored = captureDraft.read();
  if (!stored || captureDraft.isWrittenElsewhere) return [];
  const older = Array.isArray(stored.older) ? stored.older : [];
  return [stored, ...older].map((each) => readDraft({ ...each })).filter((draft) => draft !== undefined);
}

/** What was typed last in the Create sheet but not added. */
export const readCaptureDraft = (): CaptureDraft | undefined => readCaptureDrafts()[0];

/** Deletes all drafts. */
export function clearCaptureDraft(): void {
  captureDraft.clear();
}

/** Stores all drafts, the newest first. `isOpen` says that it is still being written. */
export function saveCaptureDrafts(drafts: readonly CaptureDraft[], isOpen = false): void {
  const [newest, ...older] = drafts.slice(0, mostDrafts);
  if (!newest) {
    clearCaptureDraft();
    return;
  }
  const stored = { ...newest, ...(older.length && { older }), ...(isOpen && !isClosing && { isOpen }) };
  // The storage may have room for the text, but not for a large sketch.
  if (!captureDraft.write(stored)) captureDraft.write({ ...stored, sketch: undefined });
}

/** Stores a draft in front of the others. `isOpen` says that it is still being written. */
export function saveCaptureDraft(draft: CaptureDraft, isOpen = false): void {
  saveCaptureDrafts([draft, ...readCaptureDrafts()], isOpen);
}

/** Deletes drafts that were added or continued elsewhere. */
export function dropCaptureDrafts(isGone: (draft: CaptureDraft) => boolean): void {
  const drafts = readCaptureDrafts();
  const left = drafts.filter((draft) => !isGone(draft));
  if (left.length < drafts.length) saveCaptureDrafts(left);
}

/**
 * Makes a new item that was discarded in its window a draft again, so that its words aren't lost. Returns the function
 * that drops the draft.
 */
export function keepDiscarded(
  item: Pick<CaptureDraft, 'kind' | 'title' | 'description' | 'time' | 'discardedId'>,
): () => void {
  const draft = { ...item, titleAt: Date.now(), noteHtml: '', noteText: '' };
  saveCaptureDraft(draft);
  return () => dropCaptureDrafts(({ titleAt }) => titleAt === draft.titleAt);
}

/** The draft of the quick-add dialog for a kind, if it has any content. */
export function readQuickAddDraft(kind: string): QuickAddDraft | undefined {
  const draft = readTexts(readStoredJson(quickAddKey), ['title', 'text'], ['title', 'text']);
  return draft?.kind === kind ? draft : undefined;
}

export function saveQuickAddDraft(draft: QuickAddDraft): void {
  writeStoredJson(quickAddKey, draft);
}

export function clearQuickAddDraft(): void {
  removeStoredKey(quickAddKey);
}
