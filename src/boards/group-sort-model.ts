/** One choice of a section. */
export interface GroupSortChoice {
  id: string;
  label: string;
}

/** A column as the editor lists it. */
export interface ColumnRow {
  id: string;
  name: string;
  /** What kind of column it is. */
  sub?: string | undefined;
  /** It is out of sight while a grouping makes the columns. */
  off?: boolean;
}

/** The columns of a view, and how more of them are made. What a view cannot do is absent. */
export interface ColumnsSectionModel {
  word: 'Column' | 'Segment';
  /** The person's own columns. */
  custom?: readonly ColumnRow[] | undefined;
  customNote?: string | undefined;
  /** The groupings that make the columns by themselves, and the one that does; none with an empty id. */
  autos: readonly GroupSortChoice[];
  auto: string;
  setAuto: (id: string) => void;
  /** Columns that follow a rule. */
  smart: readonly ColumnRow[];
  smartNote?: string | undefined;
  useSmart?: (() => void) | undefined;
  addCustom?: (() => void) | undefined;
  addDone?: (() => void) | undefined;
  addRule: (rule: string) => void;
  addFilter: () => void;
  /** Whether a column can take everything else, and whether one can take the habits. */
  defaultOk: boolean;
  habitsOk: boolean;
  settings?: ((columnId: string) => void) | undefined;
}

/**
 * How a set of items is laid out, and what changes it. Every view that can be grouped and sorted describes itself so;
 * a section whose choices are absent is not offered.
 */
export interface GroupSortModel {
  shows?: readonly GroupSortChoice[] | undefined;
  show?: string | undefined;
  setShow?: ((id: string) => void) | undefined;
  groups: readonly GroupSortChoice[];
  group: string;
  setGroup: (id: string) => void;
  /** Stands in place of the plain groupings. */
  columns?: ColumnsSectionModel | undefined;
  splits?: readonly GroupSortChoice[] | undefined;
  split?: string | undefined;
  setSplit?: ((id: string) => void) | undefined;
  /** How rows that cross the columns are made. */
  lanes?: readonly GroupSortChoice[] | undefined;
  lane?: string | undefined;
  setLane?: ((id: string) => void) | undefined;
  sorts: readonly GroupSortChoice[];
  sort: string;
  setSort: (id: string) => void;
  pinFirst?: boolean | undefined;
  setPinFirst?: ((first: boolean) => void) | undefined;
  /** Whether the person has put groups in an order, which can be given up. */
  ordered?: boolean | undefined;
  resetOrder?: (() => void) | undefined;
  reset: () => void;
}
