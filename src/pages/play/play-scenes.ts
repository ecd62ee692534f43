import type { Block } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** How a scene is shown. */
export interface SceneOptions {
  /** What its state is known by; otherwise the id of the block. */
  stateKey?: string;
  /** It has a window or a page of its own, and so needs no button that opens it large. */
  popped?: boolean;
}

/** Builds the scene of a play block. */
export type RenderScene = (store: PlanStore, block: Block, options?: SceneOptions) => HTMLElement;

const scenes = new Map<string, RenderScene>();

/** Registers scenes by the kind of their block. They load ahead of their use. */
export function registerPlayScenes(added: Readonly<Record<string, RenderScene>>): void {
  for (const [kind, render] of Object.entries(added)) scenes.set(kind, render);
}

/** What builds the scene of a kind of block, once it is there. */
export function playScene(kind: string): RenderScene | undefined {
  return scenes.get(kind);
}
