import { hueColor } from '#foundation/hue-colours.ts';
import { recordById } from '#foundation/records.ts';
import type { BoardEntry } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';

/** The colour of a board: its own, else its calendar's, else its pillar's. */
export function boardColor(
  plan: PlanDocument,
  board: Pick<BoardEntry, 'hue' | 'calendarId' | 'pillarId'>,
): string {
  const hue = board.hue ?? recordById(plan.calendar?.sources, board.calendarId)?.hue;
  return hue == null ? pillarColor(plan, pillarById(plan, board.pillarId)) : hueColor(hue);
}
