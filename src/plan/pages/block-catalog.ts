/*
 * Holds the data from which the block palette is built: what each kind of block is called, how a
 * search finds it, what settings it starts with and where it is offered. The presets are built
 * first, since `kinds` refers to them while the module loads, and `blockCatalog` then exposes
 * `kinds` as a map. The lists after it refer to kinds by the same keys, as plain strings, so a
 * renamed or removed key has to be followed through them by hand. Recommendations are looked up
 * separately, by the kind of page, and fall back to a common list.
 */
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { defaultFeedSpec } from '#plan/feeds/feed-spec.ts';
import { todayHabitsFeedSpec, todayTasksFeedSpec, visionsFeedSpec } from '#plan/feeds/ready-feeds.ts';
import { boxKinds } from './display-options.ts';
import { offeredItemBoxShapes } from './item-box-shapes.ts';
import { layoutKeyKind } from './layout-keys.ts';

/** A ready-made variant of a kind of block, which the palette offers instead of the kind itself. */
export interface BlockPreset {
  /**
   * The full name, not an addition to that of the kind: the presets of the two boxes put the name
   * of the box in front themselves, as in `${feedBox.name} — Tasks`. A preset has no id, and its
   * label may equal that of its kind, as "Note" does.
   */
  label: string;
  /**
   * Stands alone as well, so nothing of the kind's own blurb is added here. Presets that need the
   * general description of their box include its `short` text, while the one for visions has a
   * sentence of its own.
   */
  blurb: string;
  /** More words by which a search finds it, in addition to its label and blurb. */
  find: string;
  /** Settings that replace some of those that the kind starts with. */
  config: BlockConfig;
  /** The only page that offers it. Without it, all pages do that have no variants of their own. */
  only?: string;
}

/** Whether a kind is offered only while test features are on, or nowhere. */
type BlockOffer = 'testing' | 'never';

/** A kind of block, as the palette offers it. */
export interface BlockCatalogEntry {
  /**
   * Not unique: the kinds "note" and "notepad" are both called "Note". What identifies a kind is
   * its key in the catalog, so look entries up by that and never by label.
   */
  label: string;
  /**
   * May be empty, as for "capacity", so code that shows it has to cope with a blank text. "items"
   * and "feed" take theirs from `boxKinds`, where a change also reaches most of their presets.
   */
  blurb: string;
  /** The group under which the palette lists it. Kinds in "page" are not listed. */
  group: BlockGroup | 'page';
  /** More words by which a search finds it, in addition to its label and blurb. */
  find: string;
  /** What a new block starts with: to be copied, never shared. */
  config: BlockConfig;
  /**
   * Set for "notepad", "items" and "feed". Each preset's config goes on top of this entry's
   * `config`: for "items" that is the shape "kanban", which a preset replaces with its own shape,
   * while "notepad" starts with no settings and gets its `source` from the preset.
   */
  presets?: readonly BlockPreset[];
  /** Whether it can be added to pages. Absent: always. */
  onPages?: BlockOffer;
  /** Only to the page of a goal, project or list. */
  needsBoard?: true;
  /** Also to the page of a vision, which takes few kinds. */
  fitsVisions?: true;
}

/**
 * Taken by position, so the order in `boxKinds` matters. If its first two entries changed places,
 * the item presets would carry the name and description of the feed box, and the other way round.
 */
const [itemBox, feedBox] = boxKinds;

/**
 * Both variants are the same kind, "notepad", and differ only in `source`. The first repeats the
 * label and blurb of the kind, because presets are offered in place of it and the plain note would
 * otherwise be missing from the choice.
 */
const notepadPresets: readonly BlockPreset[] = [
  {
    label: 'Note',
    blurb: 'One of your notes, written right here.',
    find: 'note, notes, write, jot, memo',
    config: { source: 'note' },
  },
  {
    label: 'Notebook',
    blurb: 'A whole notebook: sections, pages and all.',
    find: 'notebook, onenote, sections, pages',
    config: { source: 'notebook' },
  },
];

/**
 * Follows the offered shapes one to one and in their order, so a shape is added, removed or moved
 * there and not here. The id of the shape becomes the setting `shape` of the new block. The search
 * words are those of the shape alone; general ones such as "kanban" or "trello" stand in the entry
 * of the kind.
 */
const itemsPresets: readonly BlockPreset[] = offeredItemBoxShapes.map((shape) => ({
  label: `${itemBox.name} — ${shape.label}`,
  blurb: `${itemBox.short} ${shape.blurb}`,
  find: shape.find,
  config: { shape: shape.id },
}));

/**
 * The specs are made once, when the module loads, so blocks made from the same preset would share
 * one spec object unless the config is copied deeply. A shallow copy would still hand out the same
 * `feed`. The first three presets have no `only` and are the general ones. The last is bound to
 * the page kind "vision", which therefore has a variant of its own and doesn't offer the others.
 * "Custom" and the kind itself both start from `defaultFeedSpec()`, but from separate calls.
 */
const feedPresets: readonly BlockPreset[] = [
  {
    label: `${feedBox.name} — Tasks`,
    blurb: `${feedBox.short} Starts with today’s tasks.`,
    find: 'tasks, todo, to do, list, today, week, overdue',
    config: { feed: todayTasksFeedSpec() },
  },
  {
    label: `${feedBox.name} — Habits`,
    blurb: `${feedBox.short} Starts with today’s habits, tickable here.`,
    find: 'habits, routine, streak, daily',
    config: { feed: todayHabitsFeedSpec() },
  },
  {
    label: `${feedBox.name} — Custom`,
    blurb: `${feedBox.short} Starts blank: add rules and it fills.`,
    find: 'blank, empty, custom, start, notes',
    config: { feed: defaultFeedSpec() },
  },
  {
    label: `${feedBox.name} — Visions`,
    blurb: 'Your visions as photo cards, a lane for each stage.',
    find: 'vision, visions, goals, dreams, photos, cards',
    config: { feed: visionsFeedSpec() },
    only: 'vision',
  },
];

/**
 * The order of the entries is kept by `Object.entries` and the map, so whoever iterates over the
 * catalog meets "tasks" first and "quadrant" last. Keys are typed as any string, so the compiler
 * doesn't notice a misspelt kind in the lists further down. An entry with `onPages: 'never'` still
 * has to stay here for its label and starting config to be found by key. It also says nothing
 * about tabs, which have their own lists: "projects" is never offered for pages, but is among the
 * kinds offered for a tab while test features are on.
 */
const kinds: Record<string, BlockCatalogEntry> = {
  tasks: {
    label: 'Tasks',
    blurb: 'A list of tasks. Pick which ones.',
    group: 'list',
    find: 'todo, to do, list, inbox, today, week, overdue, waiting, stalled, filter, lens, saved search',
    config: { scope: 'today', limit: 8, pillarId: null, filterId: null },
    onPages: 'never',
  },
  habits: {
    label: 'Habits',
    blurb: 'The ones asking today, tickable here.',
    group: 'list',
    find: 'routine, streak, daily, repeat',
    config: {},
    onPages: 'never',
  },
  capacity: {
    label: 'Capacity',
    blurb: '',
    group: 'reading',
    find: 'hours, load, budget, calendar, week, time',
    config: {},
    onPages: 'never',
  },
  pillar: {
    label: 'Pillar',
    blurb: 'One pillar: how it feels, and how much is open under it.',
    group: 'reading',
    find: 'area, life area, satisfaction, hours',
    config: { pillarId: null },
  },
  goals: {
    label: 'Goals',
    blurb: 'Your goals, and whether each is moving.',
    group: 'list',
    find: 'targets, objectives, measure, progress',
    config: { pillarId: null, limit: 4 },
  },
  projects: {
    label: 'Projects',
    blurb: 'Live projects, and how long since each moved.',
    group: 'list',
    find: 'work, initiatives',
    config: { limit: 4 },
    onPages: 'never',
  },
  view: {
    label: 'Whole page',
    blurb: 'Today, the week or the calendar, inside a column.',
    group: 'page',
    find: 'page, calendar, agenda, schedule, today, week, month, habits, notes, goals, tasks, all tasks, home',
    config: { view: 'today', height: 520 },
    onPages: 'never',
  },
  gap: {
    label: 'What is drifting',
    blurb: 'Where your time and your intentions have come apart.',
    group: 'reading',
    find: 'repair, problems, drift, review',
    config: { findings: 2, picks: 2 },
    onPages: 'never',
  },
  assigned: {
    label: 'Assigned to me',
    blurb: 'Tasks people assigned to you on lists shared with you. Shows nothing when there are none.',
    group: 'list',
    find: 'assigned, assigned to me, shared, team, delegated, my tasks',
    config: { when: 'today', limit: 5 },
  },
  recaps: {
    label: 'Recaps',
    blurb: 'Pause points waiting to be run.',
    group: 'list',
    find: 'review, retro, weekly, check in, pause',
    config: {},
    onPages: 'testing',
  },
  agenda: {
    label: 'Schedule',
    blurb: 'Your calendar for a day, a week or a month.',
    group: 'list',
    find: 'calendar, agenda, schedule, events, meetings, day, week, month, diary, google calendar',
    config: {
      range: 'day',
      shape: 'agenda',
      sources: null,
      withTasks: true,
      limit: 8,
      startHour: 6,
      endHour: 22,
      weekends: true,
    },
  },
  note: {
    label: 'Note',
    blurb: 'One of your notes.',
    group: 'words',
    find: 'writing, memo',
    config: { noteId: null },
    onPages: 'never',
  },
  text: {
    label: 'Text',
    blurb: 'Fixed words on the page: a heading, a reminder, a quote. Edited in Arrange.',
    group: 'words',
    find: 'text, heading, title, label, line',
    config: { body: '' },
    fitsVisions: true,
  },
  coach: {
    label: 'Assistant Recommendations',
    blurb: 'What is worth doing now, and quick ways to plan, review and clean up.',
    group: 'tools',
    find: 'coach, suggestions, plan, planning, review, nudge, assistant, guide, helper, habits',
    config: {},
  },
  progress: {
    label: 'Progress',
    blurb: 'How far along: set by hand, from tasks done, or from a vision’s measure.',
    group: 'reading',
    find: 'progress, bar, percent, %, milestone, complete, done, goal, tracker',
    config: { source: 'tasks', value: 0, showName: true },
  },
  notepad: {
    label: 'Note',
    blurb: 'One of your notes, written right here.',
    group: 'words',
    find: 'notepad, note, scratch, scratchpad, pad, jot, ideas, notes, write, page, memo',
    config: {},
    presets: notepadPresets,
  },
  image: {
    label: 'Picture',
    blurb: 'Upload one, drop one in, or paste its web address.',
    group: 'fun',
    find: 'image, picture, photo, vision, vision board, inspiration, upload, img, mood board',
    config: { fit: 'cover', height: -1, showName: false },
    fitsVisions: true,
  },
  tabs: {
    label: 'Tabs',
    blurb: 'Several blocks in one spot, with tabs.',
    group: 'tools',
    find: 'tabs, tabbed, switch, stack, pages, container, group',
    config: {
      side: 'top',
      active: 't1',
      showName: false,
      tabs: [
        { id: 't1', name: 'Tab 1', block: null },
        { id: 't2', name: 'Tab 2', block: null },
      ],
    },
  },
  website: {
    label: 'Website',
    blurb: 'A web page, shown right here.',
    group: 'fun',
    find: 'website, web, embed, iframe, page, site, url, browser',
    config: { url: '', height: 480 },
  },
  video: {
    label: 'Video',
    blurb: 'A YouTube or Vimeo video.',
    group: 'fun',
    find: 'youtube, video, vimeo, watch, embed, playlist',
    config: { url: '', size: 'fill' },
  },
  music: {
    label: 'Music',
    blurb: 'A Spotify song, album, playlist or podcast.',
    group: 'fun',
    find: 'spotify, music, playlist, song, album, podcast, audio',
    config: { url: '', size: 'full' },
  },
  countdown: {
    label: 'Countdown',
    blurb: 'Days until a date.',
    group: 'fun',
    find: 'countdown, days until, days left, timer, date, event, trip, birthday, deadline',
    config: { date: '', label: '' },
  },
  quotes: {
    label: 'Quotes',
    blurb: 'Your own quotes or affirmations, a new one each day.',
    group: 'fun',
    find: 'quote, quotes, affirmation, motivation, mantra, inspiration, daily',
    config: { lines: '' },
  },
  clock: {
    label: 'Clock',
    blurb: 'The time and date, with an optional second time zone.',
    group: 'fun',
    find: 'clock, time, date, time zone, timezone, world clock',
    config: { h24: false, seconds: false, zone2: '' },
  },
  weather: {
    label: 'Weather',
    blurb: 'Now, today, or the next few days, for any place.',
    group: 'fun',
    find: 'weather, forecast, temperature, rain, sun',
    config: { days: 3 },
  },
  skyline: {
    label: 'Building Blocks',
    blurb: "This week's tasks wait in the yard; the crane builds each one you finish.",
    group: 'fun',
    find: 'building blocks, skyline, blueprint, blocks, build, building, crane, city, play, fun',
    config: { theme: 'auto', by: 'board', period: 'week' },
  },
  mountain: {
    label: 'Goal Mountain',
    blurb: 'One goal as a climb: where it started at the bottom, the target at the top.',
    group: 'fun',
    find: 'mountain, climb, goal, summit, milestone, progress, play, fun',
    config: { theme: 'auto', goalId: null },
  },
  news: {
    label: 'News',
    blurb: 'Headlines from the feeds you pick.',
    group: 'fun',
    find: 'news, rss, feed, headlines, blog, atom',
    config: { within: 24, limit: 8 },
  },
  shortcuts: {
    label: 'Links',
    blurb: 'Lists, notebooks, pages and websites, one click away.',
    group: 'tools',
    find: 'links, bookmarks, shortcuts, pinned, launcher, websites, urls, favourites, favorites',
    config: { source: 'own', links: [], style: 'tiles' },
  },
  grid: {
    label: 'Grid',
    blurb: 'Anything, in columns of your choosing.',
    group: 'list',
    find: 'kanban, columns, board, swimlanes, group by, table',
    config: { objects: 'task', columns: 'goal', sections: 'none', sort: 'due', limit: 12 },
    onPages: 'testing',
  },
  header: {
    label: 'Page header',
    blurb: 'This page’s name and the line under it.',
    group: 'words',
    find: 'title, name, heading, description',
    config: { view: '', showBlurb: true },
    onPages: 'never',
  },
  board: {
    label: 'Part of this list',
    blurb: 'The tasks, notes, events or measure of the list you are on.',
    group: 'list',
    find: 'notes, tasks, columns, kanban, events, calendar, history, measure, projects, tags, plan, check-in',
    config: { part: 'tasks' },
    onPages: 'testing',
    needsBoard: true,
  },
  items: {
    label: 'Item Box',
    blurb: itemBox.short,
    group: 'list',
    find: 'item box, columns, rows, kanban, board, lanes, swimlanes, places, tasks, notes, trello, stages, bands',
    config: { shape: 'kanban' },
    presets: itemsPresets,
  },
  feed: {
    label: 'Feed Box',
    blurb: feedBox.short,
    group: 'list',
    find: 'feed box, feed, pull, pull in, across lists, other lists, everywhere, filter, smart list, saved search, query, and or, rules, roundup, gather, collect',
    config: { feed: defaultFeedSpec() },
    presets: feedPresets,
    fitsVisions: true,
  },
  quadrant: {
    label: 'Urgent / important',
    blurb: 'The 2x2, with the hours in each box.',
    group: 'reading',
    find: 'matrix, eisenhower, quadrant, 2x2, priority',
    config: { limit: 5 },
    onPages: 'never',
  },
};

/** Every kind of block that can be made. */
export const blockCatalog: ReadonlyMap<string, BlockCatalogEntry> = new Map(Object.entries(kinds));

/** While this is off, blocks of the kinds "capacity" and "gap" are not offered, and existing ones are not drawn. */
export const capacityBlocksEnabled: boolean = false;

/** Kinds that are offered for a tab only while test features are on. */
export const experimentalBlockKinds: readonly string[] = [
  'projects',
  'recaps',
  'quadrant',
  'gap',
  'capacity',
  'grid',
];

/** Kinds that cannot stand inside a tab. */
export const tabExcludedKinds: readonly string[] = [
  'tabs',
  'header',
  'board',
  'items',
  'tasks',
  'habits',
  'capacity',
  'gap',
  'view',
  'quadrant',
  'note',
];

/**
 * Serves twice: as the entry for "dashboard" and as the fallback for page kinds without an entry.
 * A change here affects both. It has to be declared before the map, which reads it while the
 * module loads.
 */
const anyPage: readonly string[] = ['feed', 'agenda', 'notepad', 'shortcuts', 'view'];

/** The kinds that the palette puts first, by the kind of page. */
export const recommendedBlockKinds: ReadonlyMap<string, readonly string[]> = new Map([
  ['today', ['feed', 'agenda']],
  ['week', ['feed', 'quadrant']],
  ['tasks', ['feed', 'grid', 'gap', 'quadrant']],
  ['goals', ['goals', 'grid', 'feed', 'projects']],
  ['habits', ['feed']],
  ['projects', ['projects', 'feed', 'goals']],
  ['notes', ['notepad', 'text']],
  ['pillars', ['pillar', 'goals']],
  ['huddle', ['feed', 'quadrant']],
  ['dashboard', anyPage],
]);

/** The kinds that are likely to be useful on the page of a layout key. */
export function recommendedKindsFor(key: string | null | undefined): readonly string[] {
  // The result is never undefined: a page kind such as "vision", which has no entry, gets
  // `anyPage`. The list is returned as it stands, without regard to what may be offered. For
  // "tasks" it includes "gap" and "quadrant", although both have `onPages: 'never'`, so a caller
  // still has to check each kind against its catalog entry.
  return recommendedBlockKinds.get(layoutKeyKind(key ?? '')) ?? anyPage;
}

/** The groups of the block palette, in order. */
export const blockGroups = [
  { id: 'list', label: 'Lists', blurb: 'Things you can work through.' },
  { id: 'reading', label: 'At a glance', blurb: 'A number or a state, not a list.' },
  { id: 'words', label: 'Words', blurb: 'Something you wrote.' },
  { id: 'tools', label: 'Tools', blurb: 'Links and tabs.' },
  { id: 'fun', label: 'Media and fun', blurb: 'Pictures, videos, music, websites, a clock, a countdown.' },
] as const;

/** A group of the block palette. */
export type BlockGroup = (typeof blockGroups)[number]['id'];
