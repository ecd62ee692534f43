import './ai-apps.css';
import type { AccountSync } from '#cloud/engines.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { mcpAddress } from '#foundation/server-address.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { actionToast, showLightToast } from '#foundation/ui/toasts.ts';
import {
  type AiAppArea,
  type AiAppLevel,
  aiAppAreas,
  aiAppLevelNames,
  levelAtLeast,
} from '#plan/assistant/ai-app-access.ts';
import {
  type AiAppScope,
  aiAppLevels,
  aiAppScope,
  aiAppScopes,
  type ConnectedAiApp,
  describeAiAppAccess,
  nameAiApps,
  newerConnection,
} from '#plan/assistant/connected-ai-apps.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderAgentChanges } from './ai-app-changes.ts';
import { agentChanges, connectedAiApps } from './ai-app-lists.ts';

/** The AI apps for which the help explains how to connect them, each with the id of its help article. */
const guides = [
  ['Claude', 'connect-claude'],
  ['ChatGPT', 'connect-chatgpt'],
  ['Gemini', 'connect-gemini'],
  ['Grok', 'connect-grok'],
  ['Muse', 'connect-muse'],
  ['Terminal', 'connect-terminal'],
] as const;

async function copyAddress(): Promise<void> {
  const address = mcpAddress();
  try {
    await navigator.clipboard.writeText(address);
    showLightToast('Copied');
  } catch {
    showLightToast(address, 6_000);
  }
}

/** The address that has to be entered in an AI app to connect it. */
function addressRow(): HTMLElement {
  return settingsRow(
    'Address',
    makeDiv(
      'ai-app-ways wrap-row',
      buildElement('code', null, mcpAddress()),
      makeButton('mini-btn', () => void copyAddress(), 'Copy'),
    ),
  );
}

/** The links to the help articles. */
function guidesRow(): HTMLElement {
  return settingsRow(
    'How to connect',
    makeDiv(
      'ai-app-ways wrap-row',
      guides.map(([name, article]) =>
        buildElement('a', { class: 'mini-btn', href: `#start?q=${article}` }, name),
      ),
    ),
  );
}

const scopeName = (scope: AiAppScope) => (scope === 'custom' ? 'Custom' : (aiAppLevelNames.get(scope) ?? ''));

/** Changes what an AI app may do, and shows a message once the server has confirmed it. */
async function setAccess(
  sync: AccountSync,
  app: ConnectedAiApp,
  scope: AiAppScope,
  levels: Record<AiAppArea, AiAppLevel>,
  said: string,
): Promise<void> {
  const kinds = scope === 'custom' ? levels : null;
  const body = { p_id: app.id, p_scope: scope, p_kinds: kinds };
  const isDone = await sync.rest('POST', 'rpc/agent_set_access', body).catch(() => false);
  // The select menu already shows the picked value. This redraws it, also after a failure, so that it shows the stored
  // one.
  connectedAiApps.change(sync, app.id, isDone === true ? { scope, kinds } : {});
  showLightToast(isDone === true ? said : 'Couldn’t change that. Try again.');
}

async function setConnected(sync: AccountSync, { id }: ConnectedAiApp, isOn: boolean): Promise<boolean> {
  const body = { p_id: id, p_on: isOn };
  return (await sync.rest('POST', 'rpc/agent_revoke', body).catch(() => false)) === true;
}

async function disconnect(sync: AccountSync, app: ConnectedAiApp): Promise<void> {
  if (!(await setConnected(sync, app, false))) {
    showLightToast('Couldn’t disconnect. Try again.');
    return;
  }
  connectedAiApps.remove(sync, app.id);
  actionToast(`${app.client_name} disconnected`, 'Undo', async () => {
    if (await setConnected(sync, app, true)) await connectedAiApps.load(sync);
  });
}

/** The levels for each area, for an AI app with custom access. */
function areaChoices(sync: AccountSync, app: ConnectedAiApp): HTMLElement {
  const levels = aiAppLevels(app);
  return makeDiv(
    'ai-app-areas',
    aiAppAreas.map(({ id, label, most }) => {
      const choices = [...aiAppLevelNames]
        .filter(([level]) => levelAtLeast(most, level))
        .map(([level, name]) => ({ id: level, label: name }));
      const pick = (level: AiAppLevel) => {
        const said = `${label}: ${aiAppLevelNames.get(level)}`;
        void setAccess(sync, app, 'custom', { ...levels, [id]: level }, said);
      };
      const select = selectControl(`${app.client_name}: ${label}`, levels[id], choices, pick);
      // A short list of choices would otherwise turn into buttons, which look different from the other areas.
      select.dataset.keepSelect = '';
      return buildElement('label', { class: 'ai-app-area' }, label, select);
    }),
  );
}

function aiAppRow(sync: AccountSync, app: ConnectedAiApp, apps: readonly ConnectedAiApp[]): HTMLElement {
  const { client_name: name, created_at: createdAt, last_used_at: usedAt } = app;
  const when = (at: string) => relativeDay(dateKeyOf(at));
  const newer = newerConnection(app, apps);
  const scope = aiAppScope(app);
  const pickScope = (picked: AiAppScope) => {
    const said =
      picked === 'custom' ? `Choose a level for each area of ${name} below` : `${name}: ${scopeName(picked)}`;
    void setAccess(sync, app, picked, aiAppLevels(app), said);
  };
  const scopes = aiAppScopes.map((id) => ({ id, label: scopeName(id) }));
  const row = makeDiv(
    'ai-app',
    connectionRow({
      name: newer ? `${name} (older)` : name,
      state: newer ? 'off' : 'ok',
      hint: `connected ${when(createdAt)} · ${usedAt ? `used ${when(usedAt)}` : 'not used yet'}`,
      actions: [
        selectControl(`What ${name} can do`, scope, scopes, pickScope),
        makeButton('mini-btn', () => void disconnect(sync, app), 'Disconnect'),
      ],
    }),
    newer &&
      buildElement(
        'p',
        null,
        `${name} connected again ${when(newer.created_at)} and hasn’t used this one since, so it’s probably no longer needed.`,
      ),
    scope === 'custom' && areaChoices(sync, app),
    buildElement('p', null, describeAiAppAccess(app)),
  );
  return row;
}

/** The names of the connected AI apps, or an empty text while they aren't loaded. */
export function aiAppsSummary(sync: AccountSync | undefined): string {
  const apps = sync && connectedAiApps.items(sync);
  return apps ? nameAiApps(apps) : '';
}

/** The element that shows the AI apps, and the function that loads them again. */
let shown: { readonly place: HTMLElement; readonly update: () => void } | undefined;

// The person may have just connected an AI app, or used one that has changed something.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && shown?.place.isConnected) shown.update();
});

/** The settings for AI apps: how to connect one, the connected ones, and their latest changes. */
export function renderAiApps(store: PlanStore, sync: AccountSync | undefined): Child {
  if (!sync?.configured) return makeDiv('ai-app', 'Sign in to connect an AI app');
  const address = addressRow();
  shown = {
    place: address,
    update() {
      for (const list of [connectedAiApps, agentChanges]) void list.load(sync);
    },
  };
  connectedAiApps.need(sync);
  const apps = connectedAiApps.items(sync);
  const hasFailed = connectedAiApps.hasFailed(sync);
  return [
    address,
    guidesRow(),
    hasFailed && makeDiv('ai-app is-problem', 'Couldn’t load the AI apps. Try again in a minute.'),
    !apps && !hasFailed && makeDiv('ai-app', 'Loading…'),
    apps && [apps.map((app) => aiAppRow(sync, app, apps)), renderAgentChanges(store, sync)],
  ];
}
