import { foldSpaces, sameName } from '#foundation/text.ts';
import type { SmartKeyword } from '#plan/document/settings-types.ts';
import { resolveKeywordDestination } from '#plan/typing/destinations.ts';
import type { PlanStore } from '#store/plan-store.ts';

const without = (keywords: readonly SmartKeyword[], word: string): SmartKeyword[] =>
  keywords.filter((keyword) => !sameName(keyword.word, word));

/** Words that decide where a new task is filed when they are typed in it. */
export const smartKeywordOperations = {
  /**
   * Ties a word to a list or goal. If the word already files tasks somewhere else, nothing changes, and the result says
   * where.
   */
  addSmartKeyword(
    this: PlanStore,
    typed: string,
    kind: SmartKeyword['kind'],
    id: string,
  ): { takenBy: string } | null {
    const word = foldSpaces(typed);
    const taken = this.smartKeywords.find((keyword) => sameName(keyword.word, word));
    if (!word || (taken?.kind === kind && taken.id === id)) return null;
    const destination = taken && resolveKeywordDestination(this.data, taken);
    if (destination) return { takenBy: destination.name };
    this.data.settings.smartKeywords = [...without(this.smartKeywords, word), { word, kind, id }];
    return null;
  },

  removeSmartKeyword(this: PlanStore, word: string): void {
    const others = without(this.smartKeywords, word);
    if (others.length === this.smartKeywords.length) return;
    this.data.settings.smartKeywords = others;
  },
};
