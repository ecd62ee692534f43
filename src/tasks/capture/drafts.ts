import { readSyncMeta } from '#cloud/sync-meta.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { normalizeSketch } from '#plan/notes/sketch/record.ts';
import type { CreateKind } from '#shell/openers.ts';
import { ALL_KINDS } from './create-kinds.ts';
import type { NewEventTime } from './new-item.ts';

const captureKey = 'orvane.capture.draft';
const quickAddKey = 'orvane.quickadd.draft';

/** When a new event was to take place. */
export type DraftTime = Omit<NewEventTime, 'end'>;

/** What was typed in the Create sheet and not added yet. */
export interface CaptureDraft {
  kind: CreateKind;
  title: string;
  noteHtml: string;
  noteText: string;
  /** What was written about a task. */
  description: string;
  /** The time of an event, if it was pressed on the calendar or picked. */
  time?: DraftTime | undefined;
  /** The id by which it was already tried to make an event. */
  newId?: string | undefined;
  /** What was drawn for a note, and whether that was shown in place of its text. */
  sketch?: Sketch | undefined;
  showsSketch?: boolean;
}

/** What was typed in the small dialog for quick adding and not added yet. */
export interface QuickAddDraft {
  kind: string;
  title: string;
  text: string;
}

/** Names the person whose plan lies here: what one has typed is not kept for the next. */
export const draftOwner = (): string | undefined => readSyncMeta().planId;

/** Reads a draft whose texts are missing or no texts as blank ones; nothing when there is nothing in it. */
function readTexts<Name extends string>(
  key: string,
  names: readonly Name[],
  telling: readonly Name[],
  hasMore = false,
): ({ kind: string } & Record<Name, string>) | undefined {
  const stored = readStoredJson<Record<string, unknown>>(key);
  const textOf = (name: string) => (typeof stored?.[name] === 'string' ? stored[name] : '');
  const texts = Object.fromEntries(names.map((name) => [name, textOf(name)])) as Record<Name, string>;
  return hasMore || telling.some((name) => texts[name].trim())
    ? { ...texts, kind: textOf('kind') }
    : undefined;
}

function readDraftTime(): DraftTime | undefined {
  const { day, start, minutes, allDay } = readStoredJson<Partial<CaptureDraft>>(captureKey)?.time ?? {};
  if (typeof day !== 'string' || typeof start !== 'string' || typeof minutes !== 'number') return undefined;
  return { day, start, minutes, allDay: allDay === true };
}

/** The draft of the Create sheet, if there is anything in it. */
export function readCaptureDraft(): CaptureDraft | undefined {
  const telling = ['title', 'noteText', 'description'] as const;
  const { sketch: drawn, showsSketch, newId } = readStoredJson<Partial<CaptureDraft>>(captureKey) ?? {};
  const sketch = normalizeSketch(drawn);
  const draft = readTexts(captureKey, ['noteHtml', ...telling], telling, sketch !== undefined);
  const kind = ALL_KINDS.find((each) => each === draft?.kind) ?? 'task';
  return (
    draft && {
      ...draft,
      kind,
      time: readDraftTime(),
      ...(typeof newId === 'string' && { newId }),
      ...(sketch && { sketch, showsSketch: showsSketch === true }),
    }
  );
}

export function saveCaptureDraft(draft: CaptureDraft): void {
  // A large drawing may find no room where the words do.
  if (!writeStoredJson(captureKey, draft)) writeStoredJson(captureKey, { ...draft, sketch: undefined });
}

export function clearCaptureDraft(): void {
  removeStoredKey(captureKey);
}

/** The draft of the quick dialog for a kind, if there is anything in it. */
export function readQuickAddDraft(kind: string): QuickAddDraft | undefined {
  const draft = readTexts(quickAddKey, ['title', 'text'], ['title', 'text']);
  return draft?.kind === kind ? draft : undefined;
}

export function saveQuickAddDraft(draft: QuickAddDraft): void {
  writeStoredJson(quickAddKey, draft);
}

export function clearQuickAddDraft(): void {
  removeStoredKey(quickAddKey);
}
