/*
 * Edits the links of a list as a detached copy and stores the result when asked. The editor turns
 * the copy into chips and picker options with keys such as `goal:g-run`, and maps a picked key
 * back to a field of the copy. The caller keeps the copy that `onChange` hands over and draws the
 * editor again with it. `saveListLinks` later compares that copy with the stored links and writes
 * only the differences.
 */
import { editableLinkChips } from '#foundation/ui/link-chips.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { linkTargetName } from '#plan/links/linked-objects.ts';
import { type LinkTarget, linkKindLabels } from '#plan/links/object-links.ts';
import { type ListLinks, listLinksOf } from '#plan/links/record-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

type ListLinkKind = Exclude<LinkTarget['kind'], 'list'>;

/**
 * Ties each kind of link to its field in the copy. The order here is also the order of the chips
 * and of the groups in the picker.
 */
const fields: readonly (readonly [kind: ListLinkKind, field: keyof ListLinks])[] = [
  ['pillar', 'pillars'],
  ['goal', 'goals'],
  ['calendar', 'calendars'],
  ['notebook', 'notebooks'],
];

/** Edits a copy of a list's links. Nothing is stored: `onChange` is called with a new copy after each change. */
export function listLinksEditor(
  { data }: Pick<PlanStore, 'data'>,
  links: ListLinks,
  onChange: (links: ListLinks) => void,
): HTMLElement {
  // Limits only what can be added. A link to a disabled calendar or an achieved goal keeps its
  // chip, because chips are made from `links`.
  const choices: Record<ListLinkKind, { id: string; label: string }[]> = {
    pillar: data.pillars.filter(({ system }) => !system).map(({ id, name }) => ({ id, label: name })),
    goal: data.goals
      .filter((goal) => ['goal', 'dream'].includes(goalCategory(goal) ?? ''))
      .map(({ id, title }) => ({ id, label: title })),
    calendar: data.calendar.sources
      .filter(({ enabled }) => enabled)
      .map((source) => ({ id: source.id, label: calendarName(source) })),
    notebook: data.notepads.map(({ id, name }) => ({ id, label: name })),
  };
  // The picker stays open for several links, even if the page behind it is redrawn. So each change starts from the
  // latest copy.
  let latest = links;
  // Splits at the first colon only, so an id may contain colons itself: `calendar:a:b` gives the
  // id `a:b`. A key of an unknown kind changes nothing and doesn't call `onChange`.
  const change = (key: string, edit: (ids: readonly string[], id: string) => string[]) => {
    const at = key.indexOf(':');
    const field = fields.find(([kind]) => kind === key.slice(0, at))?.[1];
    if (!field) return;
    // Builds a new object and a new array, so copies that the caller got earlier stay as they
    // were.
    latest = { ...latest, [field]: edit(latest[field], key.slice(at + 1)) };
    onChange(latest);
  };
  return editableLinkChips({
    chips: fields.flatMap(([kind, field]) =>
      links[field].map((id) => ({
        key: `${kind}:${id}`,
        label: linkTargetName(data, { kind, id }) ?? `A ${kind}`,
        kind: linkKindLabels[kind],
      })),
    ),
    kinds: fields.map(([kind, field]) => ({
      kind: linkKindLabels[kind],
      options: choices[kind]
        .filter(({ id }) => !links[field].includes(id))
        .map(({ id, label }) => ({ key: `${kind}:${id}`, label })),
    })),
    add: (key) => change(key, (ids, id) => [...ids, id]),
    remove: (key) => change(key, (ids, id) => ids.filter((other) => other !== id)),
  });
}

/** Stores the edited links of a list in one step. Links that are missing in the copy are removed. */
export function saveListLinks(store: PlanStore, listId: string, links: ListLinks): void {
  const before = listLinksOf(store.data, listId);
  // Order counts in this comparison. Returning before the batch keeps an unchanged save out of the
  // undo history.
  if (fields.every(([, field]) => links[field].join() === before[field].join())) return;
  store.batch('Changed what the list is linked to', () => {
    // Pillars are set as a whole list, so the loop below skips them. The other kinds are linked
    // one by one.
    if (links.pillars.join() !== before.pillars.join()) store.setPillars('list', listId, links.pillars);
    for (const [kind, field] of fields) {
      if (kind === 'pillar') continue;
      const link = (id: string, on: boolean) =>
        store.setObjectLink({ kind: 'list', id: listId }, { kind, id }, on);
      // Links that are in both copies aren't touched: going from goals a, b to b, c unlinks a and
      // links c.
      for (const id of before[field]) if (!links[field].includes(id)) link(id, false);
      for (const id of links[field]) if (!before[field].includes(id)) link(id, true);
    }
  });
}
