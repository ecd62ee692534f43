import type { AiAppChange, ConnectedAiApp } from '#plan/assistant/connected-ai-apps.ts';
import { AccountList } from './account-list.ts';

/** The connected AI apps. */
export const connectedAiApps = new AccountList<ConnectedAiApp>('agent_list');

export const mostChanges = 20;

/** The latest changes by these apps, newest first. */
export const agentChanges = new AccountList<AiAppChange>('agent_activity_list', { p_limit: mostChanges });
