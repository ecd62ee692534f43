import { readSyncMeta } from '#cloud/sync-meta.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { DraftOfTabs } from '#foundation/draft-of-tabs.ts';
import { randomId } from '#plan/document/ids.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { normalizeSketch } from '#plan/notes/sketch/sketches.ts';
import type { CreateKind } from '#shell/openers.ts';
import { ALL_KINDS } from './create-kinds.ts';
import type { NewEvent } from './new-item.ts';

const quickAddKey = 'orvane.quickadd.draft';

/** The time of an unfinished event, as far as the person has chosen it or pressed it on the calendar. */
export type DraftTime = Pick<NewEvent, 'place' | 'day' | 'start' | 'minutes' | 'allDay'>;

/** The files that were chosen for a task and for a note. */
export type DraftFiles = Readonly<Record<'task' | 'note', readonly File[]>>;

/** The unfinished content of the Create sheet. */
export interface CaptureDraft {
  kind: CreateKind;
  title: string;
  /** When the title was typed, in milliseconds. */
  titleAt?: number;
  noteHtml: string;
  noteText: string;
  description: string;
  /** The time of an event, if it was pressed on the calendar or chosen. */
  time?: DraftTime | undefined;
  /** The id that was used in a failed attempt to create the event. */
  newId?: string | undefined;
  /** The sketch of a note, and whether it was shown instead of the text. */
  sketch?: Sketch | undefined;
  showsSketch?: boolean;
  /** Only there until the page is closed. Then the id of the files still tells that there were some. */
  files?: DraftFiles | undefined;
  filesId?: string;
  /** Whether it is still being written, in a sheet that is open. */
  isOpen?: boolean;
}

/** The unfinished content of the small dialog for quick adding. */
export interface QuickAddDraft {
  kind: string;
  title: string;
  text: string;
}

/** Identifies the person whose plan is on this device. A draft is never offered to another person. */
export const draftOwner = (): string | undefined => readSyncMeta().planId;

const captureDraft = new DraftOfTabs<Omit<CaptureDraft, 'files'>>('orvane.capture.draft');

/** The files of the stored draft, if it was written on this page. */
let draftFiles: { id: string; files: DraftFiles } | undefined;

let isClosing = false;

/** Whether this page is being closed. Other tabs may then offer its draft. */
export const isPageClosing = (): boolean => isClosing;

const noteClosing = () => {
  isClosing = true;
  captureDraft.release();
};
// This comes before the listeners that save what is being typed.
for (const event of ['beforeunload', 'pagehide'])
  globalThis.addEventListener?.(event, noteClosing, { capture: true });
const noteStaying = () => {
  isClosing = false;
};
globalThis.addEventListener?.('pageshow', noteStaying);
// After this event, the person may still stay.
globalThis.addEventListener?.('beforeunload', () => setTimeout(noteStaying));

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

/** What was typed in the Create sheet but not added. Undefined while another tab is writing there. */
export function readCaptureDraft(): CaptureDraft | undefined {
  if (captureDraft.isWrittenElsewhere) return undefined;
  const telling = ['title', 'noteText', 'description'] as const;
  const stored = captureDraft.read() ?? {};
  const { sketch: drawn, showsSketch, newId, titleAt, filesId } = stored;
  const sketch = normalizeSketch(drawn);
  const files = draftFiles && draftFiles.id === filesId ? draftFiles.files : undefined;
  const draft = readTexts({ ...stored }, ['noteHtml', ...telling], telling, Boolean(sketch ?? filesId));
  const kind = ALL_KINDS.find((each) => each === draft?.kind) ?? 'task';
  return (
    draft && {
      ...draft,
      kind,
      time: readDraftTime(stored.time),
      ...(typeof titleAt === 'number' && { titleAt }),
      ...(typeof newId === 'string' && { newId }),
      ...(sketch && { sketch, showsSketch: showsSketch === true }),
      ...(typeof filesId === 'string' && { files, filesId }),
    }
  );
}

export function saveCaptureDraft({ isOpen, files, ...draft }: CaptureDraft): void {
  draftFiles = files && { id: randomId('df'), files };
  const stored = {
    ...draft,
    ...(draftFiles && { filesId: draftFiles.id }),
    ...(isOpen && !isClosing && { isOpen }),
  };
  // The storage may have room for the text, but not for a large sketch.
  if (!captureDraft.write(stored)) captureDraft.write({ ...stored, sketch: undefined });
}

export function clearCaptureDraft(): void {
  draftFiles = undefined;
  captureDraft.clear();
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
