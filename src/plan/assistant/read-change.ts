import { recordById } from '#foundation/records.ts';
import { isPlainObject, sameJson } from '#plan/changes/change-lists.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { assistantMay } from './assistant-access.ts';
import { dayWords, plainWords } from './changeable-fields.ts';
import { changeableRecords } from './changeable-records.ts';
import { cleanText } from './proposal-fields.ts';
import type { ChangedKind, ChangeProposal, RawProposal } from './proposals.ts';

interface PlanHolder {
  readonly data: PlanDocument;
}

const longestId = 200;

const isChangedKind = (kind: unknown): kind is ChangedKind =>
  typeof kind === 'string' && Object.hasOwn(changeableRecords, kind);

/**
 * The kind of record that an answer refers to. Answers may call a goal a vision, which is accepted only if the
 * Assistant may change goals.
 */
function meantKind(plan: PlanDocument, kind: unknown, id: string): ChangedKind | undefined {
  if (!isChangedKind(kind)) return undefined;
  if (kind !== 'vision' || !recordById(plan.goals, id)) return kind;
  return assistantMay(plan.settings.coach, 'goals', 'create') ? 'goal' : undefined;
}

/** The part of a proposed change that would really change its record; undefined when nothing would. */
export function validateChange({ data }: PlanHolder, raw: RawProposal): ChangeProposal | undefined {
  const targetId = cleanText(raw.id, longestId);
  const kind = targetId && meantKind(data, raw.kind, targetId);
  const record = kind && changeableRecords[kind](data, targetId);
  if (!record) return undefined;
  const asked = isPlainObject(raw.set) ? raw.set : {};
  const patch: Record<string, unknown> = {};
  const lines: string[] = [];
  for (const {
    asked: name,
    field = name,
    label,
    now = null,
    read,
    words = plainWords,
    line,
  } of record.fields) {
    const value = read(asked[name], asked);
    if (value === undefined || sameJson(value, now)) continue;
    patch[field] = value;
    lines.push(line ?? `${label}: ${words(now)} → ${words(value)}`);
  }
  // If the day itself changes, it already has a line of its own.
  if (lines.length && record.day && !patch.date) lines.unshift(`On ${dayWords(record.day)}`);
  return lines.length ? { type: 'change', title: record.title, kind, targetId, patch, lines } : undefined;
}

/** Whether a record already has all the values of a change, or no longer exists. */
export function changeDone({ data }: PlanHolder, { kind, targetId, patch }: ChangeProposal): boolean {
  const fields = changeableRecords[kind](data, targetId)?.fields ?? [];
  return fields.every(({ asked, field = asked, now = null }) => {
    return !(field in patch) || sameJson(patch[field], now);
  });
}
