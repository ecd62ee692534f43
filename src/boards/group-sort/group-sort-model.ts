/** One choice of a section. */
export interface GroupSortChoice {
  id: string;
  label: string;
}

/** A column as the editor lists it. */
export interface ColumnRow {
  id: string;
  name: string;
  /** The kind of column, in words. */
  sub?: string | undefined;
  /** Whether the column is hidden because a grouping currently makes the columns. */
  off?: boolean;
}

/** The columns of a view, and the functions that add new ones. What a view doesn't support is absent. */
export interface ColumnsSectionModel {
  word: 'Column' | 'Segment';
  /** The columns that are filled by hand. */
  custom?: readonly ColumnRow[] | undefined;
  customNote?: string | undefined;
  /** The groupings that can make the columns, and the id of the current one, or '' if there is none. */
  autos: readonly GroupSortChoice[];
  auto: string;
  setAuto: (id: string) => void;
  /** Columns that follow a rule. */
  smart?: readonly ColumnRow[] | undefined;
  smartNote?: string | undefined;
  useSmart?: (() => void) | undefined;
  addCustom?: (() => void) | undefined;
  addDone?: (() => void) | undefined;
  addRule: (rule: string) => void;
  addFilter: () => void;
  /** Whether the view can have a column for everything else, and one for habits. */
  defaultOk: boolean;
  habitsOk: boolean;
  settings?: ((columnId: string) => void) | undefined;
}

/**
 * The layout of a set of items, and the functions that change it. Every view that can be grouped and sorted describes
 * itself in this way. Sections whose choices are absent are not offered.
 */
export interface GroupSortModel {
  shows?: readonly GroupSortChoice[] | undefined;
  show?: string | undefined;
  setShow?: ((id: string) => void) | undefined;
  groups: readonly GroupSortChoice[];
  group: string;
  setGroup: (id: string) => void;
  /** Replaces the simple list of groupings. */
  columns?: ColumnsSectionModel | undefined;
  splits?: readonly GroupSortChoice[] | undefined;
  split?: string | undefined;
  setSplit?: ((id: string) => void) | undefined;
  /** The groupings for swimlanes, which are rows that cross the columns. */
  lanes?: readonly GroupSortChoice[] | undefined;
  lane?: string | undefined;
  setLane?: ((id: string) => void) | undefined;
  sorts: readonly GroupSortChoice[];
  sort: string;
  setSort: (id: string) => void;
  pinFirst?: boolean | undefined;
  setPinFirst?: ((first: boolean) => void) | undefined;
  /** Whether the person has reordered the groups. `resetOrder` restores the default order. */
  ordered?: boolean | undefined;
  resetOrder?: (() => void) | undefined;
  reset: () => void;
}
