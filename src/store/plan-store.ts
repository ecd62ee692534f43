// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import type { Space } from './model/board-types.ts';
import { spaceOperations } from './operations/spaces.ts';
import { StoreCore } from './store-core.ts';

// An area of operations is added in three places: its import, its name in the interface, its name in the assign.

type SpaceOperations = typeof spaceOperations;

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
  get spaces(): Space[] {
    this.data.spaces ??= [];
    return this.data.spaces;
  }
}

export interface PlanStore extends SpaceOperations {}

Object.assign(PlanStore.prototype, spaceOperations);
