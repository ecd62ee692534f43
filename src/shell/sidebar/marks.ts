import { makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import type { BoardEntry } from '#plan/document/board-types.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { boardColor } from '#plan/lists/board-colour.ts';

function glyphOrDot(glyph: string | null | undefined, color: string, size: number): Element {
  if (glyph) return renderGlyph(glyph, color, size);
  const dot = makeSpan('side-dot');
  dot.style.color = color;
  return dot;
}

/** The icon of a list in its colour, or a coloured dot. */
export function boardMark(plan: PlanDocument, board: BoardEntry, size = 15): Element {
  return glyphOrDot(board.glyph, boardColor(plan, board), size);
}

/** The icon of a pillar in its colour, or a coloured dot. */
export function pillarMark(plan: PlanDocument, pillar: Pillar, size = 15): Element {
  return glyphOrDot(pillar.glyph, pillarColor(plan, pillar), size);
}

/** The icon of the person's own views. */
export function viewMark(size = 16): Element {
  return buildIcon('M12 5l7 7-7 7-7-7z', size);
}
