import type { ListShape } from '#boards/list-look.ts';
import type { TaskDefaults } from '#plan/document/board-types.ts';
import type { ListLinks } from '#plan/links/record-links.ts';
import { onLeavePage } from '#shell/cells.ts';
import { registerOpeners } from '#shell/openers.ts';

/** The list that is being made. It is kept while the page is open, and made when the person says so. */
export interface NewListDraft {
  name: string;
  shape: ListShape;
  glyph: string | undefined;
  hue: number | undefined;
  folderId: string | undefined;
  /** Whether it stays out of the pages that gather items from everywhere. */
  isKeptOut: boolean;
  taskDefaults: TaskDefaults;
  links: ListLinks;
  /** The list in Google Tasks that it is kept the same as. */
  gtasksList: string | undefined;
  areIconsOpen: boolean;
  /** Whether the page has been shown: the name has the focus only at first. */
  isOpened: boolean;
}

interface Presets {
  name?: string;
  pillars?: readonly string[];
  goals?: readonly string[];
}

let presets: Presets = {};

function newDraft(): NewListDraft {
  const { name = '', pillars = [], goals = [] } = presets;
  presets = {};
  return {
    name,
    shape: 'list',
    glyph: undefined,
    hue: undefined,
    folderId: undefined,
    isKeptOut: false,
    taskDefaults: {},
    links: { pillars: [...pillars], goals: [...goals], calendars: [], notebooks: [] },
    gtasksList: undefined,
    areIconsOpen: false,
    isOpened: false,
  };
}

let draft = newDraft();

/** The list that is being made. */
export function newListDraft(): NewListDraft {
  return draft;
}

/** Begins another list, with what was preset for it. */
export function resetNewListDraft(): void {
  draft = newDraft();
}

/** The next new list begins with a link to a pillar or goal. */
export function presetNewListLink(kind: 'pillar' | 'goal', id: string): void {
  presets = kind === 'pillar' ? { ...presets, pillars: [id] } : { ...presets, goals: [id] };
}

registerOpeners({
  presetNewListName(name) {
    presets = { ...presets, name };
  },
});

const page = 'newboard';
onLeavePage(resetNewListDraft, (from, to) => from.page !== to.page && [from.page, to.page].includes(page));
