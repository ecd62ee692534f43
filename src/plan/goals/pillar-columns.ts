import { recordById } from '#foundation/records.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PillarGroup } from '#plan/document/settings-types.ts';
import { satisfactionLabels } from './pillar-words.ts';
import { userPillars } from './pillars.ts';

/** A column on the page with all pillars, and what its pillars have in common. */
export type PillarColumn = { pillars: Pillar[] } & (
  | { by: 'none' }
  | { by: 'satisfaction'; satisfaction: Pillar['satisfaction'] }
  | { by: 'custom'; group: PillarGroup | undefined }
);

const levels = [5, 4, 3, 2, 1];

const levelOf = ({ satisfaction }: Pillar) => (satisfactionLabels[satisfaction ?? 0] ? satisfaction : null);

/** The person's pillars as their page shows them: all together, by rating, or in the person's own groups. */
export function pillarColumns(plan: PlanDocument): PillarColumn[] {
  const { pillarsGroup: by = 'none', pillarGroups: groups = [] } = plan.settings;
  const all = userPillars(plan);
  if (by === 'satisfaction') {
    const columns = [...levels, null].map((satisfaction) => ({
      by,
      satisfaction,
      pillars: all.filter((pillar) => levelOf(pillar) === satisfaction),
    }));
    return columns.filter(({ satisfaction, pillars }) => satisfaction !== null || pillars.length > 0);
  }
  if (by === 'custom') {
    const columns = [undefined, ...groups].map((group) => ({
      by,
      group,
      pillars: all.filter(({ groupId }) => recordById(groups, groupId) === group),
    }));
    return columns.filter(({ group, pillars }) => group || pillars.length > 0 || groups.length === 0);
  }
  return [{ by: 'none', pillars: all }];
}

/** The ids of all pillars in a pillar's column. Its order can be changed among these. */
export function pillarOrderGroup(plan: PlanDocument, id: string): string[] {
  const column = pillarColumns(plan).find(({ pillars }) => pillars.some((pillar) => pillar.id === id));
  return column?.pillars.map((pillar) => pillar.id) ?? [];
}
