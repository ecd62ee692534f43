import type { Block } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

export interface SceneOptions {
  /** The key of the scene's state, by default the id of the block. */
  stateKey?: string;
  /** The scene has a window or page of its own, so it needs no button to enlarge it. */
  popped?: boolean;
}

/** Builds the scene of a play block. */
export type RenderScene = (store: PlanStore, block: Block, options?: SceneOptions) => HTMLElement;

const scenes = new Map<string, RenderScene>();

/** Registers scenes by the kind of their block. Their code loads before it is needed. */
export function registerPlayScenes(added: Readonly<Record<string, RenderScene>>): void {
  for (const [kind, render] of Object.entries(added)) scenes.set(kind, render);
}

/** The function that builds the scene for a kind of block. Undefined until it is registered. */
export function playScene(kind: string): RenderScene | undefined {
  return scenes.get(kind);
}
