import { matchScore } from '#foundation/text-match.ts';
import type { SearchResult } from '#plan/search/search.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerOpeners } from '#shell/openers.ts';
import { shownSettingsSections } from '#shell/tables/sections.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { settingsGroups } from './group-table.ts';
import { seekSetting } from './sought-setting.ts';

// A plan may hold much that answers to the same word.
const mostFound = 4;

/** Other words for it count less than what is written on the page. */
const scoreOf = (query: string, label: string, words: string) =>
  matchScore(label, query, false) || Math.round(matchScore(words, query, false) * 0.55);

/** The settings that answer to what is typed, best first. */
export function findSettings(store: PlanStore, query: string): SearchResult[] {
  const wanted = query.trim();
  if (!wanted) return [];
  const sections = new Map(shownSettingsSections(store.data).map(({ id, label }) => [id, label]));
  const found: SearchResult[] = [];
  for (const group of settingsGroups) {
    const section = sections.get(group.section);
    if (section === undefined || group.isOffered?.(store.data) === false) continue;
    const add = (title: string, words: string, detail: string) => {
      const score = scoreOf(wanted, title, words);
      const id = [group.section, group.id, title].join('/');
      if (score > 0) found.push({ kind: 'setting', id, title, detail, score, muted: false });
    };
    const isAlone = group.label === section;
    const { rows = {} } = group;
    add(group.label, `${section} ${rows[group.label] ?? ''}`, isAlone ? 'Global Settings' : section);
    for (const [row, words] of Object.entries(rows)) {
      if (row !== group.label) add(row, words, isAlone ? section : `${section} › ${group.label}`);
    }
  }
  return found.sort((one, other) => other.score - one.score).slice(0, mostFound);
}

registerFramePieces({
  findSettings,
  hasSettings: (plan, section) =>
    settingsGroups.some((group) => group.section === section && group.isOffered?.(plan) !== false),
});
registerOpeners({
  seekSetting(id) {
    const [, group = '', ...row] = id.split('/');
    seekSetting(group, row.join('/'));
  },
});
