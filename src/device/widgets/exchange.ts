import { todayKey } from '#foundation/dates.ts';
import { isNativeApp, phonePlugin } from '#foundation/phone-shell.ts';
import { recordById } from '#foundation/records.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import {
  defaultWidgetConfig,
  normalizeWidgetConfig,
  type WidgetConfig,
  type WidgetKind,
  widgetKinds,
} from '#plan/widgets/widget-config.ts';
import { buildWidgetContent } from '#plan/widgets/widget-content.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type AppliedEdit, mergeNoteEdits, type NoteEdit } from './note-edits.ts';

/** An edit that the phone may have sent to the account itself, whence it comes into the plan. */
type PhoneNoteEdit = NoteEdit & { sent?: boolean };

/** A widget as the phone knows it. */
interface ListedWidget {
  id: number;
  kind: WidgetKind;
  /** Its settings as the application has last given them. */
  config?: string | null;
  w?: number | null;
  h?: number | null;
}

/** What the phone has to do with widgets; content and settings are texts to it. */
interface WidgetsPlugin {
  list(): Promise<{ widgets?: ListedWidget[] }>;
  setConfig(settings: { id: number; config: string }): Promise<unknown>;
  noteEdits(): Promise<{ edits?: PhoneNoteEdit[] }>;
  setContent(content: {
    items: { id: number; content: string }[];
    /** What a new widget shows until it has content of its own. */
    defaults: Record<string, string>;
    applied: AppliedEdit[];
  }): Promise<unknown>;
  /** Shows the home screen. */
  home(): Promise<unknown>;
  addListener(event: 'refresh', listener: () => void): unknown;
}

/** A widget on the home screen of this phone. */
export interface PlacedWidget {
  id: number;
  kind: WidgetKind;
  config: WidgetConfig;
  /** Its size, 0 where the phone does not tell. */
  w: number;
  h: number;
}

/** Has the phone do something; nothing comes of it outside the phone app or when it fails. */
async function askPhone<Answer>(
  ask: (plugin: WidgetsPlugin) => Promise<Answer> | Answer,
): Promise<Answer | undefined> {
  try {
    const plugin = phonePlugin<WidgetsPlugin>('Widgets');
    return plugin && (await ask(plugin));
  } catch {
    return undefined;
  }
}

function readConfig(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}

/** The widgets that are on the home screen of this phone. */
export async function listWidgets(): Promise<PlacedWidget[]> {
  const listed = await askPhone((plugin) => plugin.list());
  return (listed?.widgets ?? []).map(({ id, kind, config, w, h }) => ({
    id,
    kind,
    config: normalizeWidgetConfig(kind, readConfig(config)),
    w: w ?? 0,
    h: h ?? 0,
  }));
}

const sentEditCountsMs = 10 * 60_000;

/** Whether an edit that went to the account has come back from there, or will not any more. */
function hasArrived({ data }: PlanStore, { id, title, body, at }: PhoneNoteEdit): boolean {
  const note = recordById(data.notes, id);
  return !note || (note.body === body && note.title === title) || Date.now() - at > sentEditCountsMs;
}

const editKey = ({ id, at }: AppliedEdit) => `${at} ${id}`;

/** Edits that are in the plan, while the phone has not heard of it: a second time they could undo later changes. */
const merged = new Map<string, AppliedEdit>();

/** Takes what was written on widgets into the plan, and gives the edits that the phone may forget. */
async function takeNoteEdits(store: PlanStore): Promise<AppliedEdit[]> {
  const edits = (await askPhone((plugin) => plugin.noteEdits()))?.edits ?? [];
  const fresh = edits.filter((edit) => !edit.sent && !merged.has(editKey(edit)));
  // A page in the background may end before what it has merged is stored.
  if (fresh.length > 0 && !document.hidden) {
    for (const edit of mergeNoteEdits(store, fresh)) merged.set(editKey(edit), edit);
  }
  const arrived = edits.filter((edit) => edit.sent && hasArrived(store, edit));
  return [...merged.values(), ...arrived.map(({ id, at }) => ({ id, at }))];
}

/** One exchange with the phone: its note edits come into the plan, and every widget gets what it shows. */
async function pushWidgetContent(store: PlanStore): Promise<void> {
  if (!isNativeApp()) return;
  // An edit that can't be read does not keep the widgets from showing the plan.
  const applied = await takeNoteEdits(store).catch(() => [...merged.values()]);
  const widgets = await listWidgets();
  const today = todayKey();
  const contentOf = (config: WidgetConfig, id: number) =>
    JSON.stringify(buildWidgetContent(store.data, config, today, id));
  // The home screen knows no spaces.
  const content = withSpace('all', () => ({
    items: widgets.map(({ id, config }) => ({ id, content: contentOf(config, id) })),
    defaults: Object.fromEntries(widgetKinds.map((kind) => [kind, contentOf(defaultWidgetConfig(kind), 0)])),
  }));
  await askPhone(async (plugin) => {
    await plugin.setContent({ ...content, applied });
    for (const edit of applied) merged.delete(editKey(edit));
  });
}

let running: Promise<void> | undefined;
let isMoreWanted = false;

/**
 * Brings the widgets up to date, and gives the end of the exchange that does it or that goes on already. However often this
 * is asked for meanwhile, one more follows.
 */
export function syncWidgets(store: PlanStore): Promise<void> {
  if (running) {
    isMoreWanted = true;
    return running;
  }
  running = pushWidgetContent(store).finally(() => {
    running = undefined;
    if (!isMoreWanted) return;
    isMoreWanted = false;
    void syncWidgets(store);
  });
  return running;
}

/** Gives a widget its settings, and what it shows by them. */
export async function saveWidgetConfig(store: PlanStore, id: number, config: WidgetConfig): Promise<void> {
  if (!isNativeApp()) return;
  await askPhone((plugin) => plugin.setConfig({ id, config: JSON.stringify(config) }));
  await syncWidgets(store);
}

/** Shows the phone's home screen. */
export async function goHome(): Promise<void> {
  await askPhone((plugin) => plugin.home());
}

const restMs = 1_200;

let hasStarted = false;

/** Keeps the widgets in step with the plan from now on. */
export function startWidgetSync(store: PlanStore): void {
  if (hasStarted || !isNativeApp()) return;
  hasStarted = true;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const sync = () => {
    clearTimeout(waiting);
    void syncWidgets(store);
  };
  const syncSoon = () => {
    clearTimeout(waiting);
    waiting = setTimeout(sync, restMs);
  };
  store.subscribe(syncSoon);
  document.addEventListener('visibilitychange', () => (document.hidden ? sync() : syncSoon()));
  void askPhone((plugin) => plugin.addListener('refresh', syncSoon));
  sync();
}
