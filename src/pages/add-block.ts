import './add-block.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { closeRowMenu, openRowMenu } from '#foundation/ui/row-menu.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import type { BlockConfig, Dashboard } from '#plan/document/layout-types.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { type BlockCatalogEntry, blockGroups, recommendedKindsFor } from '#plan/pages/block-catalog.ts';
import { layoutKeyKind, ownViewKey } from '#plan/pages/layout-keys.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { arrangeState } from './arrange/arrange-state.ts';
import { offeredBlocks } from './block-kinds.ts';

/** The page for which the palette offers blocks. */
interface PalettePlace {
  readonly store: PlanStore;
  /** The kind of page. */
  readonly page: string;
  readonly onBoardPage: boolean;
}

/** The kinds of block that the page offers. */
function offeredOn({ store, page, onBoardPage }: PalettePlace): [string, BlockCatalogEntry][] {
  return offeredBlocks(store.data).filter(
    ([kind, { needsBoard, fitsVisions }]) =>
      (page !== 'vision' || fitsVisions) &&
      (!needsBoard || onBoardPage) &&
      // This block only shows what other people have shared.
      (kind !== 'assigned' || framePieces.sharing !== undefined),
  );
}

/** A card of the palette: a kind of block, possibly with settings of its own. */
interface PaletteCard {
  kind: string;
  label: string;
  blurb: string;
  /** The text that the search looks in, in lower case. */
  words: string;
  config: BlockConfig;
  /** Whether a list has to be chosen before the block is added. */
  asksForList?: boolean;
}

function cardsOf(kind: string, entry: BlockCatalogEntry, { page, onBoardPage }: PalettePlace): PaletteCard[] {
  const card = (label: string, blurb: string, find = '', config: BlockConfig = {}): PaletteCard => ({
    kind,
    label,
    blurb,
    words: [label, blurb, kind, entry.find, find].join(' ').toLowerCase(),
    config,
  });
  if (kind === 'items' && !onBoardPage) {
    return [{ ...card('List', 'One of your lists, right here — or a new one.'), asksForList: true }];
  }
  const { presets = [], label, blurb } = entry;
  const own = presets.filter(({ only }) => only === page);
  const usable = own.length > 0 ? own : presets.filter(({ only }) => only === undefined);
  if (usable.length === 0) return [card(label, blurb)];
  return usable.map((preset) => card(preset.label, preset.blurb, preset.find, preset.config));
}

interface PaletteGroup {
  label: string;
  /** Whether these are the blocks that fit the page best. */
  isUseful?: boolean;
  blurb?: string;
  cards: PaletteCard[];
}

function paletteGroups(place: PalettePlace, target: string | undefined): PaletteGroup[] {
  const offered = offeredOn(place);
  const recommended = recommendedKindsFor(target);
  const useful = recommended.flatMap((kind) => offered.filter((each) => each[0] === kind));
  const others = offered.filter(([kind]) => !recommended.includes(kind));
  const groups = [
    { label: 'Likely useful here', isUseful: true, kinds: useful },
    ...blockGroups.map(({ id, label, blurb }) => ({
      label,
      blurb,
      kinds: others.filter(([, { group }]) => group === id),
    })),
  ];
  return groups
    .map(({ kinds, ...group }) => ({
      ...group,
      cards: kinds.flatMap(([kind, entry]) => cardsOf(kind, entry, place)),
    }))
    .filter(({ cards }) => cards.length > 0);
}

/** Asks which list an Item Box should show. A new list can be made here, too. */
function pickListForItemBox(
  store: PlanStore,
  anchor: HTMLElement,
  onPick: (config: { board: string; slot: string }) => void,
): void {
  const pick = (id: string) => onPick({ board: `list:${id}`, slot: 'main' });
  const field = textInput('New list…');
  field.ariaLabel = 'New list';
  const make = () => {
    const name = field.value.trim();
    if (!name) {
      field.focus();
      return;
    }
    closeRowMenu();
    pick(store.addList(name, {}).id);
  };
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    make();
  });
  openRowMenu({
    anchor,
    head: 'Which list?',
    items: store
      .boards()
      .filter(({ kind, hidden }) => kind === 'list' && !hidden)
      .map(({ id, name }) => ({ label: name, run: () => pick(id) })),
    foot: makeDiv('pal-new-list', field, makeButton('mini-btn', make, 'Make it')),
  });
  field.focus();
}

function openPalette(
  place: PalettePlace,
  target: string | undefined,
  onPick: (kind: string, config: BlockConfig) => void,
): void {
  const { store } = place;
  const choose = (kind: string, config: BlockConfig) => {
    close();
    onPick(kind, config);
  };
  const shown = paletteGroups(place, target).map(({ label, isUseful, blurb, cards }) => {
    const buttons = cards.map(({ kind, label: name, blurb: about, words, config, asksForList }) => {
      const button = makeButton(
        'pal-card',
        () => {
          if (asksForList) pickListForItemBox(store, button, (list) => choose(kind, { ...config, ...list }));
          else choose(kind, config);
        },
        makeSpan('pal-name', name),
        makeSpan('pal-blurb', about),
      );
      return { button, words };
    });
    const heading = buildElement('h3', { title: blurb }, label);
    const element = makeDiv(
      isUseful ? 'pal-group is-useful' : 'pal-group',
      heading,
      makeDiv(
        'pal-cards',
        buttons.map(({ button }) => button),
      ),
    );
    return { element, buttons };
  });

  const search = buildElement('input', {
    class: 'cmp-input pal-search',
    type: 'search',
    placeholder: 'Find a block…',
    'aria-label': 'Find a block',
    value: arrangeState.paletteQuery,
    autocomplete: 'off',
    spellcheck: 'false',
  });
  const nothing = makeDiv('pal-nothing', 'No block matches that.');
  nothing.role = 'status';
  const filter = () => {
    const asked = search.value.trim().toLowerCase();
    for (const { element, buttons } of shown) {
      for (const { button, words } of buttons) button.hidden = !words.includes(asked);
      element.hidden = buttons.every(({ button }) => button.hidden);
    }
    nothing.hidden = shown.some(({ element }) => !element.hidden);
  };
  search.addEventListener('input', () => {
    arrangeState.paletteQuery = search.value;
    filter();
  });
  filter();
  const close = openSheet({
    kind: 'pal-back',
    head: buildElement('h2', null, 'Add a block'),
    body: makeDiv(
      'pal',
      search,
      makeDiv(
        'pal-groups',
        nothing,
        shown.map(({ element }) => element),
      ),
    ),
    focus: search,
  });
  // The last search is selected, so that typing replaces it.
  search.select();
}

/** The button that opens the block palette of a page. `onPick` gets the chosen kind and its initial settings. */
export function renderPaletteButton(
  store: PlanStore,
  { target }: Dashboard,
  host: ViewHost | undefined,
  onPick: (kind: string, config: BlockConfig) => void,
): HTMLElement {
  const onBoardPage =
    host !== undefined && boardHeader(store.data, host.page.view, host.page.query) !== undefined;
  const place = { store, page: layoutKeyKind(target ?? ownViewKey), onBoardPage };
  return makeButton('mini-btn pal-add', () => openPalette(place, target, onPick), '+ Add a block');
}
