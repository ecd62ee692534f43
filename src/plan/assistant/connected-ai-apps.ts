import type { IsoTime } from '#foundation/basic-types.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import type { AgentChangeUndo } from '#plan/document/change-types.ts';
import type { SharedRecord } from '#plan/sharing/share-state.ts';
import {
  type AiAppAccess,
  type AiAppArea,
  type AiAppLevel,
  aiAppAreaLevel,
  aiAppAreas,
} from './ai-app-access.ts';

/** An AI app that the person has connected, as the backend describes it. */
export interface ConnectedAiApp extends AiAppAccess {
  readonly id: string;
  readonly client_name: string;
  readonly redirect_host: string;
  readonly created_at: IsoTime;
  readonly last_used_at: IsoTime | null;
}

/** A change that an AI app has made, as the backend describes it. */
export interface AiAppChange {
  readonly id: string;
  readonly summary: string;
  readonly client_name: string;
  readonly at: IsoTime;
  readonly undone_at: IsoTime | null;
  /** What undoes the change; null when it can't be undone. */
  readonly undo: AgentChangeUndo | { readonly shared: SharedChangeUndo } | null;
}

/** What undoes a change of a shared record: the record as it was before, or nothing if the app has added it. */
export interface SharedChangeUndo extends Pick<SharedRecord, 'share_id' | 'record_id'> {
  readonly before?: SharedRecord['data'] | null;
}

/** The access that an AI app can be given: the same for all areas, or "custom" for a level in each. */
export const aiAppScopes = ['read', 'create', 'write', 'custom'] as const;
export type AiAppScope = (typeof aiAppScopes)[number];

/** The access that an AI app was given. An unknown value counts as the lowest one. */
export function aiAppScope({ scope }: AiAppAccess): AiAppScope {
  return aiAppScopes.find((each) => each === scope) ?? 'read';
}

/** What an AI app may do in each area. */
export function aiAppLevels(access: AiAppAccess): Record<AiAppArea, AiAppLevel> {
  const levels = aiAppAreas.map(({ id }) => [id, aiAppAreaLevel(access, id)]);
  return Object.fromEntries(levels) as Record<AiAppArea, AiAppLevel>;
}

const areaWords: Readonly<Record<AiAppArea, string>> = {
  tasks: 'tasks',
  habits: 'habits',
  notes: 'notes',
  goals: 'goals',
  pillars: 'pillars',
  events: 'Orvane events',
};

const inWords = new Intl.ListFormat('en-GB', { type: 'conjunction' });

/** What an AI app may do, in one line. */
export function describeAiAppAccess(access: AiAppAccess): string {
  const levels = aiAppLevels(access);
  const areasAt = (level: AiAppLevel) =>
    inWords.format(aiAppAreas.filter(({ id }) => levels[id] === level).map(({ id }) => areaWords[id]));
  const [changes, adds, reads, hidden] = (['write', 'create', 'read', 'none'] as const).map(areasAt);
  return [
    changes && `Adds and changes ${changes}`,
    adds && `Adds ${adds}`,
    reads && `${changes || adds ? 'Only reads' : 'Reads'} ${reads}`,
    hidden && `Can’t see ${hidden}`,
    'Never deletes',
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * A newer connection of the same AI app, if this one was not used since. An app that is connected again leaves its old
 * connection behind.
 */
export function newerConnection(
  app: ConnectedAiApp,
  apps: readonly ConnectedAiApp[],
): ConnectedAiApp | undefined {
  const lastUse = app.last_used_at ?? app.created_at;
  return apps.find(
    (other) =>
      other.client_name === app.client_name &&
      other.redirect_host === app.redirect_host &&
      other.created_at > app.created_at &&
      other.created_at >= lastUse,
  );
}

/** The names of the connected AI apps, in a few words. */
export function nameAiApps(apps: readonly ConnectedAiApp[]): string {
  const names = [...new Set(apps.map(({ client_name }) => client_name))];
  if (names.length === 0) return 'None connected';
  return names.slice(0, 2).join(', ') + (names.length > 2 ? ' and more' : '');
}

/** How long ago an AI app changed something, in words. */
export function changeAge(at: IsoTime, now: Date = new Date()): string {
  const minutes = Math.floor((now.getTime() - Date.parse(at)) / 60_000);
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  return minutes < 24 * 60 ? `${Math.round(minutes / 60)} h ago` : relativeDay(dateKeyOf(at));
}
