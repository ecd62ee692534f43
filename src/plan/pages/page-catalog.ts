/** What a page is called, and in a sentence what it is for. */
export interface PageCatalogEntry {
  /**
   * Labels are not unique, so they cannot identify a page: "dashboard" and "views" are both called
   * "Views", and "looseends" and "reviewnow" are both "Clean up tasks". Use the id wherever pages
   * must be told apart. The labels of "goal", "project" and "list" name the kind of page, not the
   * item that is open, because one entry serves all items of that kind.
   */
  label: string;
  /**
   * May be empty, as it is for "settings", so code that shows it has to cope with a page that has
   * no description. Some entries use two sentences, and many are long enough to wrap.
   */
  blurb: string;
}

/**
 * The keys are page ids, and other data refers to them: layouts name a page in their target, and
 * the chosen dates of pages are stored by page id. Renaming a key here would cut those links. A
 * layout key such as "goal:g-1" has to be reduced to its kind, "goal", before it matches an entry.
 * Keys are plain strings, so the compiler does not notice an id in the lists below that has no
 * entry here. The exported map keeps the order written here and gives undefined for an unknown id,
 * which the type of this record would hide.
 */
const pages: Record<string, PageCatalogEntry> = {
  dashboard: { label: 'Views', blurb: 'Your own views.' },
  today: { label: 'Today', blurb: 'Today’s calendar, beside the tasks and habits asking for today.' },
  chat: {
    label: 'Assistant',
    blurb: 'The conversation — the same one your phone opens and the corner dock shows.',
  },
  dailyplan: { label: 'Plan today', blurb: 'Today’s calendar and tasks, then what else could go on it.' },
  looseends: {
    label: 'Clean up tasks',
    blurb: 'Overdue, past-deadline and undated tasks, newest first, to settle one by one.',
  },
  someday: {
    label: 'Someday',
    blurb: 'Tasks and lists on hold. Nothing here comes up until you bring it back.',
  },
  orvhome: {
    label: 'Home',
    blurb:
      'Short term and long term: plan the day, week or month, and open your goals, pillars and vision board.',
  },
  planner: { label: 'Planner', blurb: 'Plan today, tomorrow, the week or the month, on one page.' },
  belt: {
    label: 'Priority Belt',
    blurb:
      'Your open tasks on a conveyor coming towards you: nearer is sooner, taller is higher impact. Drag to change a date or impact.',
  },
  habitreview: {
    label: 'Habit review',
    blurb: 'How each habit has gone over the last four weeks, and which need a look.',
  },
  planhome: {
    label: 'Plan',
    blurb:
      'Your day, week and life: plan today, tomorrow or the week, clean up tasks, review habits, and your pillars and visions.',
  },
  reviewnow: {
    label: 'Clean up tasks',
    blurb: 'Overdue and undated tasks, newest first, to settle one by one.',
  },
  huddle: { label: 'Check-ins', blurb: 'Plan and review the day, week, month, quarter or year.' },
  vision: { label: 'Vision board', blurb: 'A picture of the life you are building, made from your visions.' },
  blueprint: {
    label: 'Blueprint',
    blurb: 'Your pillars and goals on one map, down to the lists that serve them.',
  },
  views: { label: 'Views', blurb: 'Your own views, listed by name under Views in the sidebar.' },
  backburner: {
    label: 'Backburner',
    blurb: 'Things you decided are not this season. They ask nothing, and they are not lost.',
  },
  matrix: {
    label: 'Priority matrix',
    blurb:
      'Urgent against important, as a grid. Both axes are read off dates and what the work serves, so neither ever goes stale.',
  },
  calendar: {
    label: 'Calendar',
    blurb: 'The month, the week and the day — events and everything you have given a date.',
  },
  week: { label: 'The week', blurb: 'The week’s calendar, beside the tasks and habits due this week.' },
  start: { label: 'Help', blurb: 'Getting started, questions, and a way to contact us.' },
  balance: { label: 'Balance', blurb: 'What happened to the plan, and what is not in a pillar yet.' },
  pillars: {
    label: 'All pillars',
    blurb: 'The standing parts of your life, and how satisfied you are with each.',
  },
  goals: {
    label: 'Goals',
    blurb:
      'Each active goal on its own clock — done against time gone — with someday and achieved goals beneath.',
  },
  projects: { label: 'Projects', blurb: 'Bodies of work with a finish line.' },
  tasks: { label: 'All tasks', blurb: 'Every open task, a column for each list or pillar it lives on.' },
  blocks: {
    label: 'Blocks',
    blurb:
      "Building Blocks at full size: this week's tasks in the yard, and what you finished built up by the crane.",
  },
  habits: {
    label: 'All habits',
    blurb: 'Every habit you are tracking, a column for each list or pillar it serves.',
  },
  notes: { label: 'All notes', blurb: 'Every note, a column for each list or pillar it is on.' },
  tags: { label: 'Tags', blurb: 'One word across everything — the questions your filing cannot answer.' },
  recaps: { label: 'Recaps', blurb: 'The reviews you have written, and the ones that are due.' },
  goal: { label: 'Any goal', blurb: 'One goal — its measure, its lists, and what has happened.' },
  project: { label: 'Any project', blurb: 'One project — its work, its notes and its events.' },
  list: { label: 'Any list', blurb: 'One list — a place to put things.' },
  notepads: { label: 'Notebooks', blurb: 'Notebooks of sections and pages.' },
  settings: { label: 'Global Settings', blurb: '' },
};

/** Every page by its id. */
export const pageCatalog: ReadonlyMap<string, PageCatalogEntry> = new Map(Object.entries(pages));

/** The pages that their tab always leads to, so nobody can hide them. */
export const pagesAlwaysShown: ReadonlySet<string> = new Set(['chat', 'notes', 'notepads']);

/** The built-in pages that a search finds. */
export const searchablePages: readonly string[] = [
  'today',
  'views',
  'week',
  'calendar',
  'pillars',
  'goals',
  'projects',
  'tasks',
  'habits',
  'notes',
  'notepads',
  'recaps',
  'planhome',
  'reviewnow',
  'habitreview',
  'belt',
  'balance',
  'vision',
  'matrix',
  'settings',
];
