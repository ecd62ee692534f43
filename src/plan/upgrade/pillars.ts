import { recordById } from '#foundation/records.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { numberRecords } from '#plan/document/neighbours.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarIdsOf, uniqueIds } from '#plan/links/record-links.ts';

/**
 * A pillar from the time when pillars could contain others, and when they referred to their lists instead of the other
 * way round.
 */
interface OlderPillar extends Pillar {
  parentId?: string | null;
  linkedBoardIds?: string[];
}

/** Turns the pillar for experiences, which was once built in, into an ordinary one. */
export function freeExperiences({ pillars }: PlanDocument): void {
  for (const pillar of pillars) if (pillar.system === 'experiences') pillar.system = null;
}

/** Moves the links between pillars and lists from the pillars to the lists. */
export function turnPillarLinksRound(plan: PlanDocument): void {
  for (const pillar of plan.pillars as OlderPillar[]) {
    if (!pillar.linkedBoardIds?.length) continue;
    for (const id of pillar.linkedBoardIds) {
      const list = recordById(plan.lists, id);
      if (!list) continue;
      list.pillarIds = uniqueIds([...pillarIdsOf(list), pillar.id]);
      list.pillarId = list.pillarIds[0] ?? null;
    }
    pillar.linkedBoardIds = [];
  }
}

const mostLevels = 10;

/** The topmost pillar above each pillar that lies inside another. */
function topPillars(pillars: readonly OlderPillar[]): Map<string, OlderPillar> {
  const byId = new Map(pillars.map((pillar) => [pillar.id, pillar]));
  const tops = new Map<string, OlderPillar>();
  for (const pillar of pillars) {
    let top: OlderPillar | undefined = pillar;
    for (let step = 0; step < mostLevels && top?.parentId; step++) top = byId.get(top.parentId);
    if (top && !top.parentId && top !== pillar) tops.set(pillar.id, top);
  }
  return tops;
}

function mergeIntoTop(top: Pillar, child: Pillar): void {
  const { notes = [] } = top;
  const known = new Set(notes.map(({ id }) => id));
  top.notes = [...notes, ...(child.notes ?? []).filter(({ id }) => !known.has(id))];
  for (const field of ['goingWell', 'couldImprove'] as const) {
    if (!child[field]?.trim()) continue;
    const line = `${child.name}: ${child[field]}`;
    const text = top[field] ?? '';
    if (!text.includes(line)) top[field] = text.trim() ? `${text}\n${line}` : line;
  }
  if (child.tags?.length) top.tags = uniqueIds([...(top.tags ?? []), ...child.tags]);
}

/**
 * A value in which ids are renamed, in all texts and keys. If texts in a list become the same, only one of them stays.
 */
function withOtherNames(value: unknown, rename: (text: string) => string): unknown {
  if (typeof value === 'string') return rename(value);
  if (Array.isArray(value)) {
    const renamed = value.map((item) => withOtherNames(item, rename));
    const isChangedText = renamed.some((item, index) => typeof item === 'string' && item !== value[index]);
    return isChangedText ? [...new Set(renamed)] : renamed;
  }
  if (!isPlainObject(value)) return value;
  const renamed = new Map<string, unknown>();
  for (const [key, inside] of Object.entries(value)) {
    const newKey = rename(key);
    if (newKey !== key && (Object.hasOwn(value, newKey) || renamed.has(newKey))) continue;
    renamed.set(newKey, withOtherNames(inside, rename));
  }
  return Object.fromEntries(renamed);
}

/** Merges each pillar inside another one into the topmost pillar above it, which replaces it everywhere. */
export function flattenPillars(plan: PlanDocument): void {
  const tops = topPillars(plan.pillars);
  for (const pillar of plan.pillars as OlderPillar[]) {
    const top = tops.get(pillar.id);
    if (top) mergeIntoTop(top, pillar);
    delete pillar.parentId;
  }
  if (!tops.size) return;

  plan.pillars = plan.pillars.filter((pillar) => !tops.has(pillar.id));
  numberRecords(plan.pillars.toSorted((a, b) => a.order - b.order));
  // An id is a whole word, so parts of a longer id are not renamed.
  const rename = (text: string) => text.replace(/[\p{L}\p{N}_-]+/gu, (word) => tops.get(word)?.id ?? word);
  // The tombs are left out. Otherwise the tomb of a merged pillar would bury the pillar that replaces it.
  const { pillars, tombs, ...rest } = plan;
  Object.assign(plan, withOtherNames(rest, rename));

  const { tasks, habits, notes, lists, notepads, events } = plan;
  for (const record of [...tasks, ...habits, ...notes, ...lists, ...notepads, ...events]) {
    if (record.pillarIds?.length) record.pillarId = record.pillarIds[0] ?? null;
  }
}
