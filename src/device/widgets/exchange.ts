import { todayKey } from '#foundation/dates.ts';
import { isNativeApp, phonePlugin } from '#foundation/phone-app.ts';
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

/** An edit that the phone may already have sent to the account. In this case it arrives with the account's plan. */
type PhoneNoteEdit = NoteEdit & { sent?: boolean };

/** A widget as the phone reports it. */
interface ListedWidget {
  id: number;
  kind: WidgetKind;
  /** Its settings as the application last stored them. */
  config?: string | null;
  w?: number | null;
  h?: number | null;
}

/** The phone app's plug-in for widgets. It treats content and settings as plain text. */
interface WidgetsPlugin {
  list(): Promise<{ widgets?: ListedWidget[] }>;
  setConfig(settings: { id: number; config: string }): Promise<unknown>;
  noteEdits(): Promise<{ edits?: PhoneNoteEdit[] }>;
  setContent(content: {
    items: { id: number; content: string }[];
    /** The content of new widgets until they get their own. */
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
  /** Its size, or 0 if the phone doesn't report it. */
  w: number;
  h: number;
}

/** Calls a function of the plug-in. Undefined in a browser, and if the call fails. */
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

/** The widgets on the home screen of this phone. */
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

/** Whether an edit that was sent to the account has arrived in the plan, or won't arrive any more. */
function hasArrived({ data }: PlanStore, { id, title, body, at }: PhoneNoteEdit): boolean {
  const note = recordById(data.notes, id);
  return !note || (note.body === body && note.title === title) || Date.now() - at > sentEditCountsMs;
}

const editKey = ({ id, at }: AppliedEdit) => `${at} ${id}`;

/** Edits that are in the plan without the phone knowing it. Applying them a second time could revert later changes. */
const merged = new Map<string, AppliedEdit>();

/** Applies what was written on widgets to the plan. Returns the edits that the phone can delete. */
async function takeNoteEdits(store: PlanStore): Promise<AppliedEdit[]> {
  const edits = (await askPhone((plugin) => plugin.noteEdits()))?.edits ?? [];
  const fresh = edits.filter((edit) => !edit.sent && !merged.has(editKey(edit)));
  // A hidden page may be closed before the merged edits are stored.
  if (fresh.length > 0 && !document.hidden) {
    for (const edit of mergeNoteEdits(store, fresh)) merged.set(editKey(edit), edit);
  }
  const arrived = edits.filter((edit) => edit.sent && hasArrived(store, edit));
  return [...merged.values(), ...arrived.map(({ id, at }) => ({ id, at }))];
}

/** An exchange with the phone: edits of notes are applied to the plan, and every widget gets its current content. */
async function pushWidgetContent(store: PlanStore): Promise<void> {
  if (!isNativeApp()) return;
  // If an edit can't be read, the widgets still get their content.
  const applied = await takeNoteEdits(store).catch(() => [...merged.values()]);
  const widgets = await listWidgets();
  const today = todayKey();
  const contentOf = (config: WidgetConfig, id: number) =>
    JSON.stringify(buildWidgetContent(store.data, config, today, id));
  // Widgets show all spaces.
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
 * Updates the widgets. Resolves at the end of the exchange. If one is already running, another one follows, however
 * often this is called.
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

/** Sets the settings of a widget, and updates its content. */
export async function saveWidgetConfig(store: PlanStore, id: number, config: WidgetConfig): Promise<void> {
  if (!isNativeApp()) return;
  await askPhone((plugin) => plugin.setConfig({ id, config: JSON.stringify(config) }));
  await syncWidgets(store);
}

export async function goHome(): Promise<void> {
  await askPhone((plugin) => plugin.home());
}

const restMs = 1_200;

let hasStarted = false;

/** Keeps the widgets in sync with the plan. */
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
