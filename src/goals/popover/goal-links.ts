import { presetNewListLink } from '#boards/pages/new-list-draft.ts';
import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { editableLinkChips } from '#foundation/ui/link-chips.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, userPillarId, userPillars } from '#plan/goals/pillars.ts';
import { goalsServedByList } from '#plan/links/record-links.ts';
import { boardsOfGoal } from '#plan/lists/board-reads.ts';
import { routeText } from '#shell/hooks.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

const newList = 'list:new';

/** The pillar of a goal, which is shown before its other links. */
function pillarChip({ data }: PlanStore, { pillarId }: Goal, go: (page: string, query: string) => void) {
  const pillar = pillarById(data, userPillarId(data, pillarId));
  if (!pillar) return undefined;
  const { id, name } = pillar;
  return buildElement(
    'span',
    { class: 'pillar-chip', title: 'A goal has one pillar. Link another to move it.' },
    buildElement('span', { class: 'pillar-chip-dot', style: { '--dot': pillarColor(data, pillar) } }),
    hasScreen('pillar')
      ? makeButton('pillar-chip-name', () => go('pillar', id), name)
      : makeSpan('pillar-chip-name', name),
    makeSpan('pillar-chip-kind', 'Pillar'),
  );
}

/** The links of a goal: its pillar and its lists. */
export function renderGoalLinksField(store: PlanStore, goal: Goal, leave: () => void): HTMLElement {
  const { data } = store;
  const go = (page: string, query?: string) => {
    leave();
    moveToHash(`#${routeText(page, query)}`);
  };
  const linkList = (id: string, on: boolean) => store.setLink('list', id, { kind: 'goal', id: goal.id }, on);
  const lists = store
    .visibleLists()
    .filter((list) => !list.archivedAt && !list.isInbox && !goalsServedByList(list).includes(goal.id))
    .sort((a, b) => a.name.localeCompare(b.name));
  return editableLinkChips({
    title: 'Link to this goal',
    lead: pillarChip(store, goal, go),
    chips: boardsOfGoal(data, goal.id).map(({ id, name, route }) => ({
      key: id,
      label: name,
      kind: 'List',
      open: () => go(route, id),
    })),
    kinds: [
      {
        kind: 'Pillar',
        options: userPillars(data)
          .filter(({ id }) => id !== goal.pillarId)
          .map(({ id, name }) => ({ key: `pillar:${id}`, label: name })),
      },
      {
        kind: 'List',
        options: [
          { key: newList, label: 'New list…' },
          ...lists.map(({ id, name }) => ({ key: `list:${id}`, label: name })),
        ],
      },
    ],
    add(key) {
      if (key === newList) {
        presetNewListLink('goal', goal.id);
        go('newboard');
        return;
      }
      const id = key.slice(key.indexOf(':') + 1);
      if (key.startsWith('list:')) linkList(id, true);
      else store.batch('Changed the pillar', () => store.updateGoal(goal.id, { pillarId: id }));
    },
    remove: (id) => linkList(id, false),
  });
}
