import type { MountainState } from './mountain/mountain-state.ts';
import type { SkylineState } from './site/site-state.ts';

/** What a play scene remembers while the page around it is drawn anew. */
export type PlayState = MountainState | SkylineState;

/**
 * The scenes by their key: the id of the block, or what else shows one. They last until the application is loaded again;
 * nothing of them is stored.
 */
export const playStates = new Map<string, PlayState>();
