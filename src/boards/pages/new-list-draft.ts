import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { Reads } from '#foundation/reads.ts';
import type { TaskDefaults } from '#plan/document/board-types.ts';
import type { ListLinks } from '#plan/links/record-links.ts';
import { onLeavePage } from '#shell/cells.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { ListShape } from '#store/list-shape.ts';
import { draftOwner } from '#tasks/capture/drafts.ts';

/** The list that is being made. It is kept until the person makes it or closes the page by its button. */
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

const key = 'orvane.newlist.draft';
let presets: Presets | undefined;
let owner: string | undefined;
let draft: NewListDraft | undefined;

function emptyDraft(): NewListDraft {
  const { name = '', pillars = [], goals = [] } = presets ?? {};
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

/** The list that is being made: one that was begun and left is there again. */
export function newListDraft(): NewListDraft {
  // What is written down of it at every letter is shown already: its page does not depend on that.
  return Reads.of(() => {
    if (!draft || owner !== draftOwner()) {
      owner = draftOwner();
      draft = { ...emptyDraft(), ...readStoredJson<Partial<NewListDraft>>(key) };
    }
    return draft;
  }).result;
}

/** Writes down what is chosen so far, after a change of it. */
export function keepNewListDraft(): void {
  writeStoredJson(key, { ...draft, areIconsOpen: false, isOpened: false });
}

/** Forgets the list that was being made. */
export function resetNewListDraft(): void {
  removeStoredKey(key);
  draft = undefined;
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
onLeavePage(
  () => {
    if (presets) resetNewListDraft();
    draft = undefined;
  },
  (from, to) => from.page !== to.page && to.page === page,
);
