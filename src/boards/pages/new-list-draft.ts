import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { Reads } from '#foundation/signals.ts';
import type { TaskDefaults } from '#plan/document/board-types.ts';
import type { ListLinks } from '#plan/links/record-links.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { ListShape } from '#store/list-shape.ts';
import { draftOwner } from '#tasks/capture/drafts.ts';

/** The form for a new list. Whoever leaves the page and comes back finds only the name that they had typed. */
export interface NewListDraft {
  name: string;
  shape: ListShape;
  glyph: string | undefined;
  hue: number | undefined;
  folderId: string | undefined;
  /** Whether the list is excluded from pages that gather items from everywhere. */
  isKeptOut: boolean;
  taskDefaults: TaskDefaults;
  links: ListLinks;
  /** The id of the list in Google Tasks that the new list will be synced with. */
  gtasksList: string | undefined;
  areIconsOpen: boolean;
  /** Whether the page has been shown before. Only the first time, the name gets the focus. */
  isOpened: boolean;
}

interface Presets {
  name?: string;
  pillars?: readonly string[];
  goals?: readonly string[];
}

const key = 'orvane.newlist.draft';
let presets: Presets | undefined;
let owner: string | undefined;
let draft: NewListDraft | undefined;

function emptyDraft(): NewListDraft {
  const {
    name = readStoredJson<{ name?: string }>(key)?.name ?? '',
    pillars = [],
    goals = [],
  } = presets ?? {};
  presets = undefined;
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

/** The form for a new list. */
export function newListDraft(): NewListDraft {
  // The form is stored at each keystroke. The page already shows that, so reading the form here doesn't count as
  // something to redraw for.
  return Reads.of(() => {
    if (!draft || owner !== draftOwner()) {
      owner = draftOwner();
      draft = emptyDraft();
    }
    return draft;
  }).result;
}

/** Keeps the name of the new list while it is being typed. */
export function keepNewListName(name: string): void {
  writeStoredJson(key, { name });
}

/** Discards the form. */
export function resetNewListDraft(): void {
  removeStoredKey(key);
  draft = undefined;
}

/** Makes the next new list start with a link to a pillar or goal. */
export function presetNewListLink(kind: 'pillar' | 'goal', id: string): void {
  presets = kind === 'pillar' ? { ...presets, pillars: [id] } : { ...presets, goals: [id] };
}

/** Sets the initial name on the page for a new list. */
export function presetNewListName(name: string): void {
  presets = { ...presets, name };
  keepNewListName(name);
}

const page = 'newboard';
onLeavePage(
  () => {
    draft = undefined;
  },
  (from, to) => from.page !== to.page && to.page === page,
);
