import type { BoardKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { goalStatusWord } from '#plan/goals/goal-categories.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { boardColor } from './board-colour.ts';
import { boardRecord, linkedCalendarId } from './board-reads.ts';

/** What headings show of a board. */
export interface BoardIdentity {
  kind: BoardKind;
  id: string;
  name: string;
  /** What it is for, in the person's words. */
  why: string;
  glyph: string;
  colour: string;
  /** The name of its pillar. */
  pillar: string;
  /** Empty while it is active. */
  status: string;
  /** The page to which its "back" link leads, and the name of that page. */
  backTo: string;
  backLabel: string;
}

type Words = Pick<BoardIdentity, 'name' | 'why' | 'status' | 'backTo' | 'backLabel'> & {
  pillarId: string | null;
};

const isBoardKind = (kind: string): kind is BoardKind => ['goal', 'project', 'list'].includes(kind);

const wordsOf: Readonly<Record<BoardKind, (plan: PlanDocument, id: string) => Words | undefined>> = {
  goal(plan, id) {
    const goal = recordById(plan.goals, id);
    return (
      goal && {
        pillarId: goal.pillarId,
        name: goal.title,
        why: goal.why ?? '',
        status: goalStatusWord(goal),
        backTo: 'goals',
        backLabel: 'Goals',
      }
    );
  },
  project(plan, id) {
    const project = recordById(plan.projects, id);
    return (
      project && {
        pillarId: project.pillarId,
        name: project.title,
        why: project.definitionOfDone ?? '',
        status: project.status === 'active' ? '' : project.status,
        backTo: 'projects',
        backLabel: 'Projects',
      }
    );
  },
  list(plan, id) {
    const list = recordById(plan.lists, id);
    return (
      list && {
        pillarId: list.pillarId,
        name: list.name,
        why: list.description ?? '',
        status: '',
        backTo: 'tasks',
        backLabel: 'All tasks',
      }
    );
  },
};

/** What a board is called, looks like and belongs to; nothing for another page or a board that is gone. */
export function boardHeader(plan: PlanDocument, kind: string, id: string): BoardIdentity | undefined {
  if (!isBoardKind(kind)) return undefined;
  const record = boardRecord(plan, { kind, id });
  const words = wordsOf[kind](plan, id);
  if (!record || !words) return undefined;
  const { pillarId, ...shown } = words;
  return {
    kind,
    id,
    ...shown,
    glyph: record.glyph ?? '',
    colour: boardColor(plan, { hue: record.hue, pillarId, calendarId: linkedCalendarId(record) }),
    pillar: pillarById(plan, pillarId)?.name ?? '',
  };
}
