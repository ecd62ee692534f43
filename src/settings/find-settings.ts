import { matchScore } from '#foundation/text-match.ts';
import type { SearchResult } from '#plan/search/search.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { shownSettingsSections } from '#shell/tables/sections.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { groupsOf, settingsGroups } from './group-table.ts';
import { seekSetting } from './scroll-to-setting.ts';
import type { SettingsGroup } from './settings-groups.ts';

// Only a few, because the plan may also contain many matches for the same word.
const mostFound = 4;

/** A row or a group of settings, with its place and other search words. */
interface Entry {
  readonly title: string;
  readonly place: string;
  readonly words: string;
}

function entriesOf({ label, rows = {} }: SettingsGroup, section: string): Entry[] {
  const isAlone = label === section;
  return [
    { title: label, place: isAlone ? 'Global Settings' : section, words: rows[label] ?? '' },
    ...Object.entries(rows)
      .filter(([row]) => row !== label)
      .map(([row, words]) => ({
        title: row,
        place: isAlone ? section : `${section} › ${label}`,
        words,
      })),
  ];
}

/**
 * The score of an entry. A match in its title counts most, then one in its other words. The last choice is that all
 * typed words are found somewhere, as in "dark theme".
 */
function scoreOf({ title, place, words }: Entry, typed: string): number {
  const inTitle = matchScore(title, typed, false);
  const elsewhere = inTitle || Math.round(matchScore(words, typed, false) * 0.55);
  if (elsewhere) return elsewhere;
  const all = `${title} ${words} ${place}`;
  const scores = typed.split(/\s+/).map((word) => matchScore(all, word, false));
  return Math.round(Math.min(...scores) * 0.4);
}

/** The settings that match a search, best first. Pages, lists and items with the same word in their name come before them. */
export function findSettings({ data }: PlanStore, query: string): SearchResult[] {
  const typed = query.trim();
  if (!typed) return [];
  const found = shownSettingsSections(data).flatMap((section) =>
    groupsOf(data, section.id).flatMap((group) =>
      entriesOf(group, section.label).map((entry): SearchResult => {
        const { title, place: detail } = entry;
        const id = [section.id, group.id, title].join('/');
        const score = Math.round(scoreOf(entry, typed) / 2);
        return { kind: 'setting', id, title, detail, score, muted: false };
      }),
    ),
  );
  return found
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, mostFound);
}

registerFramePieces({
  findSettings,
  seekSetting: seekFoundSetting,
  hasSettings: (plan, section) => groupsOf(plan, section).length > 0,
});

/** Makes Global Settings show a search result, by its id. */
export function seekFoundSetting(id: string): void {
  const [, groupId, ...row] = id.split('/');
  const group = settingsGroups.find((each) => each.id === groupId);
  if (group) seekSetting(group, row.join('/'));
}
