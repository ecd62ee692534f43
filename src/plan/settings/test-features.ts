import { experimentsAllowed } from '#foundation/build-settings.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** Rail modes, tabs and pages that exist only with test features on. */
export const experimentalModes: readonly string[] = ['coach'];
export const experimentalViews: readonly string[] = ['huddle', 'matrix', 'balance', 'belt'];

/** Whether test features are on: allowed here, and not switched off by the person. */
export function experimentalOn(plan: PlanDocument): boolean {
  return experimentsAllowed() && plan.settings.experimental !== false;
}

/** Whether a page stays out of menus and of the palette because test features are off. */
export function experimentalViewBlocked(plan: PlanDocument, viewId: string): boolean {
  return experimentalViews.includes(viewId) && !experimentalOn(plan);
}

/** Whether a rail mode or tab is offered, with test features `on` or off. */
export function isViewAllowed(id: string | undefined, on: boolean): boolean {
  return on || id === undefined || !experimentalModes.includes(id);
}

/** Whether a page may be opened, with test features `on` or off. */
export function isPageAllowed(page: string, modeOfPage: string | undefined, on: boolean): boolean {
  return isViewAllowed(modeOfPage, on) && (on || !experimentalViews.includes(page));
}

/** Whether workflow stages are shown. */
export function stagesOn(plan: PlanDocument): boolean {
  return experimentalOn(plan);
}

/** The fields that filter, sort and column pickers offer. */
export function visibleFieldOptions<Option extends { id: string; label: string }>(
  plan: PlanDocument,
  options: readonly Option[],
): Option[] {
  const stages = stagesOn(plan);
  const impact = plan.settings.impactOn !== false;
  return options.filter(({ id, label }) => {
    if (id === 'tag' || id === 'tags') return false;
    if (id === 'stage') return stages;
    return impact || (id !== 'impact' && !/impact/i.test(label));
  });
}

/** The same selection as in `visibleFieldOptions`, for the names that the fields have on tasks. */
export function visibleFieldIds(plan: PlanDocument, ids: readonly string[]): string[] {
  const stages = stagesOn(plan);
  const impact = plan.settings.impactOn !== false;
  return ids.filter((id) => {
    if (id === 'tag' || id === 'tags') return false;
    if (id === 'status') return stages;
    return impact || id !== 'impact';
  });
}

/** Whether tags are shown. They are stored in the plan, but the interface leaves them out. */
export function tagsOn(_plan: PlanDocument): boolean {
  return false;
}

/** Whether goals are shown as boards of their own. */
export function goalsAsBoards(): boolean {
  return false;
}

/** Whether the sidebar and the lists of archived boards show boards of this kind. */
export function isBoardKindShown(_plan: PlanDocument, board: { kind: string }): boolean {
  return board.kind !== 'goal' || !goalsAsBoards();
}

/** Whether Feed Boxes offer visions in addition to tasks, notes and habits. */
export function fullItemKindsOn(_plan: PlanDocument): boolean {
  return true;
}
