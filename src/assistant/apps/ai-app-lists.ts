import type { AiAppChange, ConnectedAiApp } from '#plan/assistant/connected-app.ts';
import { AccountList } from './account-list.ts';

/** The AI apps that the person has connected. */
export const connectedAiApps = new AccountList<ConnectedAiApp>('agent_list');

export const mostChanges = 20;

/** What these apps changed last, the newest first. */
export const agentChanges = new AccountList<AiAppChange>('agent_activity_list', { p_limit: mostChanges });
