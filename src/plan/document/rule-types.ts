import type { DayKey } from '#foundation/basic-types.ts';

/** One test of the rule language. */
export interface RuleCondition {
  id: string;
  field: string;
  op: string;
  value?: string | string[] | number | null;
}

/** Tests and groups of tests that must all hold, or any of them. */
export interface RuleGroup {
  id: string;
  match: 'all' | 'any';
  not?: boolean;
  rules: (RuleGroup | RuleCondition)[];
}

/** A range of days; a missing end is open. */
export interface DayRange {
  from?: DayKey | null;
  to?: DayKey | null;
}

/** A saved filter over tasks; a facet that is missing or empty constrains nothing. */
export interface TaskLens {
  pillars?: string[];
  goals?: string[];
  projects?: string[];
  lists?: string[];
  tags?: string[];
  statuses?: string[];
  kinds?: string[];
  contexts?: string[];
  roles?: string[];
  quadrants?: string[];
  sizes?: string[];
  priorities?: string[];
  due?: string | DayRange;
  shortlisted?: boolean;
  repeating?: boolean;
  fromCoach?: boolean;
  text?: string;
  /** Facets that are negated. */
  except?: string[];
}
