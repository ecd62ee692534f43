import type { IsoTime } from '#foundation/basic-types.ts';
import { localDateKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';

const countedCollections = [
  'pillars',
  'goals',
  'projects',
  'tasks',
  'habits',
  'habitEntries',
  'notes',
  'lists',
  'dashboards',
] as const;

/** The number of records of each kind in a backup. */
export type BackupSummary = Record<(typeof countedCollections)[number] | 'tasksDone', number>;

/** A whole plan in a file. */
export interface BackupEnvelope {
  orvane: 'backup';
  version: number;
  exportedAt: IsoTime;
  summary: BackupSummary;
  data: PlanDocument;
}

/** The result of checking a file that was chosen to be restored. */
export type BackupCheck =
  | {
      ok: true;
      data: PlanDocument;
      summary: BackupSummary;
      /** The plan version of the build that wrote it, if that is older than the current one. */
      fromVersion?: number;
    }
  | { ok: false; error: string };

/** Counts the records of a plan; a collection that is missing counts as empty. */
export function backupSummary(plan: Partial<PlanDocument>): BackupSummary {
  const count = (key: (typeof countedCollections)[number]) =>
    Array.isArray(plan[key]) ? plan[key].length : 0;
  return {
    pillars: count('pillars'),
    goals: count('goals'),
    projects: count('projects'),
    tasks: count('tasks'),
    tasksDone: (plan.tasks ?? []).filter((task) => task?.status === 'done').length,
    habits: count('habits'),
    habitEntries: count('habitEntries'),
    notes: count('notes'),
    lists: count('lists'),
    dashboards: count('dashboards'),
  };
}

/** The contents of a backup in words: 1 task, 2 goals. */
export function backupSummaryText(counts: Partial<BackupSummary>): string {
  const words = [
    ['tasks', 'task'],
    ['goals', 'goal'],
    ['projects', 'project'],
    ['habits', 'habit'],
    ['notes', 'note'],
    ['pillars', 'pillar'],
  ] as const;
  const parts = words.flatMap(([key, word]) => {
    const count = counts[key] ?? 0;
    return count > 0 ? [plural(count, word)] : [];
  });
  return parts.join(', ') || 'nothing at all';
}

/**
 * Settings that give whoever has them access to other services. They are left out of every file, and restoring a plan
 * keeps the current ones.
 */
export const secretSettings: readonly string[] = ['googleLink', 'calendarFeeds'];

/** A plan without the settings that must not leave the application. It shares its records with the given plan. */
export function withoutSecrets(plan: PlanDocument): PlanDocument {
  const settings = Object.entries(plan.settings).filter(([key]) => !secretSettings.includes(key));
  return { ...plan, settings: Object.fromEntries(settings) as unknown as PlanSettings };
}

/** Wraps a plan for a backup file. The result shares its records with the plan, so it has to be written at once. */
export function makeBackup(plan: PlanDocument): BackupEnvelope {
  return {
    orvane: 'backup',
    version: schemaVersion,
    exportedAt: new Date().toISOString(),
    summary: backupSummary(plan),
    data: withoutSecrets(plan),
  };
}

/** The name of a backup file made on a date. */
export function backupFileName(date: Date = new Date()): string {
  return `orvane-backup-${localDateKey(date)}.json`;
}

/** Reads a file as a backup, or says exactly why it isn't one. */
export function parseBackup(text: string): BackupCheck {
  const refuse = (error: string): BackupCheck => ({ ok: false, error });
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch {
    return refuse('That file is not JSON. Pick the .json file Orvane gave you.');
  }
  if (typeof file !== 'object' || file === null) {
    return refuse('That file is empty, or is not an Orvane backup.');
  }
  // Files that were made under the application's first name can still be restored.
  const envelope =
    isPlainObject(file) && (file.orvane === 'backup' || file.vindle === 'backup') ? file : undefined;
  const plan = envelope ? envelope.data : file;
  if (typeof plan !== 'object' || plan === null) return refuse('That file has no Orvane data in it.');
  const data = plan as PlanDocument;
  if (!Array.isArray(data.pillars) || !Array.isArray(data.tasks)) {
    return refuse('That is a JSON file, but it is not an Orvane backup — it has no pillars or tasks in it.');
  }
  const version = Number(envelope?.version ?? data.version ?? 0);
  if (version > schemaVersion) {
    return refuse(
      `That backup was written by a newer version of Orvane (schema ${version}, this build understands ${schemaVersion}). Update Orvane first — restoring it here would quietly drop whatever the newer version added.`,
    );
  }
  const isOlder = version > 0 && version < schemaVersion;
  return { ok: true, data, summary: backupSummary(data), ...(isOlder && { fromVersion: version }) };
}
