import type { MountainState } from './mountain/mountain-state.ts';
import type { SkylineState } from './site/site-state.ts';

/** What a play scene remembers through redraws of the page. */
export type PlayState = MountainState | SkylineState;

/**
 * The states of the scenes, usually by the id of their block. They last until the application is reloaded, and are
 * never stored.
 */
export const playStates = new Map<string, PlayState>();
