import { isAdminEmail } from '#cloud/account/account-access.ts';
import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { applyNavOrder, type NavEntry, navEntriesOf } from '#plan/navigation/nav-order.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { experimentalOn, isPageAllowed, isViewAllowed, tagsOn } from '#plan/settings/test-features.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { assistantOffered } from './assistant-offered.ts';
import { framePieces } from './frame-pieces.ts';
import { parseRoute, routeText, type ShellHooks, type ToastHook } from './hooks.ts';
import { openScreen } from './openers.ts';
import { hasScreen } from './page-builders.ts';
import { isPlannerTab, setPlannerTab } from './planner-tab.ts';
import { leavePage, type Route } from './shell-state.ts';
import { type ModeId, modeTable } from './tables/modes.ts';
import {
  isKnownPage,
  modeOfPage,
  type PageEntry,
  pagesKeptOffSidebar,
  pageTable,
  resolveAlias,
} from './tables/pages.ts';
import { shellToast } from './toast.ts';

/** How the application was started. */
export interface ShellOptions {
  /** The demo, which has no account and saves nothing. */
  readonly demo?: boolean;
  /** The demo with the plan of a new account. */
  readonly start?: boolean;
}

const home: Route = { page: 'today', query: '' };

/**
 * The route in the address. If it names a tab of the planner, that tab is chosen, and the address changes to the
 * planner.
 */
function readAddress(): Route {
  const [hashPage = '', ...rest] = location.hash.slice(1).split('?');
  const query = new URLSearchParams(rest.join('?')).get('q') ?? '';
  const tab = hashPage === 'dailyplan' ? 'today' : hashPage === 'planner' ? query : '';
  if (isPlannerTab(tab)) {
    setPlannerTab(tab);
    replaceAddress('planner');
    return { page: 'planner', query: '' };
  }
  return { page: resolveAlias(hashPage), query };
}

function replaceAddress(route: string): void {
  history.replaceState(history.state, '', `#${route}`);
}

/** Replaces the address of a former mode. */
function replaceRetiredAddress(): boolean {
  if (location.hash !== '#local') return false;
  replaceAddress(home.page);
  return true;
}

/**
 * The base of the shell: the plan, the sync engines, the current page, and the moves to other pages. Drawing is left to
 * the subclass.
 */
export class ShellCore implements ShellHooks {
  readonly store: PlanStore;
  /** The element that contains the whole application. */
  readonly root: HTMLElement;
  readonly sync: AccountSync | undefined;
  readonly #google = new Signal<GoogleSync | undefined>(undefined);
  readonly options: ShellOptions;

  // The regions of the screen.
  readonly railEl = buildElement('nav', { class: 'rail-slot', 'aria-label': 'Modes' });
  /** The sidebar beside the page. On a phone, it contains the bar above the page. */
  readonly sidebar = buildElement('nav', { class: 'sidebar', 'aria-label': 'Pages and lists' });
  readonly main = buildElement('main', { class: 'main', id: 'main', tabIndex: -1 });

  readonly #current = new Signal(home.page);
  readonly #query = new Signal(home.query);
  /** The last mode. It stays while a page without a mode is open. */
  lastMode: ModeId = 'do';
  /** The route for which the current screen was drawn. */
  protected drawnRoute: string | undefined;

  readonly toast: ToastHook;

  constructor(
    store: PlanStore,
    root: HTMLElement,
    sync?: AccountSync,
    google?: GoogleSync,
    options: ShellOptions = {},
  ) {
    this.store = store;
    this.root = root;
    this.sync = sync;
    this.google = google;
    this.options = options;
    this.toast = shellToast(store);
  }

  /** The id of the current page. */
  get current(): string {
    return this.#current.value;
  }

  set current(page: string) {
    this.#current.value = page;
  }

  /** The query of the current page. The address of the views without one opens the first view. */
  get query(): string {
    const isFirstView = !this.#query.value && this.current === 'views';
    return (isFirstView && dashboardsFor(this.store.data, ownViewKey)[0]?.id) || this.#query.value;
  }

  set query(query: string) {
    this.#query.value = query;
  }

  get #address(): string {
    return routeText(this.current, this.#query.value);
  }

  /** The sync with Google. Undefined if the build has none, or while its code is loading. */
  get google(): GoogleSync | undefined {
    return this.#google.value;
  }

  set google(engine: GoogleSync | undefined) {
    this.#google.value = engine;
  }

  /** Opens the sheet with help and the feedback form. */
  openFeedback(): void {
    openScreen('openFeedbackSheet', {
      email: this.sync?.email ?? '',
      token: async () => this.sync?.accessToken(),
      help: experimentalOn(this.store.data),
      guide: () => this.go('start'),
    });
  }

  /** Opens a page and draws it. If the page isn't available, Today is opened instead. */
  readonly go = (page: string, query = ''): void => {
    if (!query && page.includes('?q=')) {
      this.goRaw(page);
      return;
    }
    this.#moveTo(this.#destination(page, query));
    const isHere = routeText(this.current, this.query) === this.drawnRoute;
    moveToHash(this.#address);
    drawNow();
    // Pressing the link of the current page again moves the focus into the page.
    if (isHere) this.enterPage();
  };

  /**
   * Moves the focus from the rail or the sidebar into the page, or into its field with `autofocus`. With the Tab key,
   * that could take many presses.
   */
  enterPage(): void {
    const { activeElement, body } = document;
    const isInFrame = this.railEl.contains(activeElement) || this.sidebar.contains(activeElement);
    // The focused element may have just been removed.
    const first = this.main.querySelector<HTMLElement>('[autofocus]') ?? this.main;
    if (isInFrame || activeElement === body) first.focus({ preventScroll: true });
  }

  readonly goRaw = (route: string): void => {
    const { page, query } = parseRoute(route);
    this.go(page, query);
  };

  /** Changes the query in the address, for a page that has already redrawn itself. */
  readonly setQuery = (query: string): void => {
    if (query === this.query) return;
    this.query = query;
    const route = routeText(this.current, query);
    this.drawnRoute = route;
    if (location.hash !== `#${route}`) moveToHash(route);
  };

  #destination(asked: string, query: string): Route {
    if (asked === 'dailyplan') {
      setPlannerTab('today');
      return this.#shownOrHome('planner', '');
    }
    const page = resolveAlias(asked);
    if (page === 'planner' && isPlannerTab(query)) {
      setPlannerTab(query);
      return this.#shownOrHome(page, '');
    }
    return this.#shownOrHome(page, query);
  }

  #shownOrHome(page: string, query: string): Route {
    return isKnownPage(page) && this.allowed(page) ? { page, query } : home;
  }

  #moveTo(route: Route): void {
    leavePage({ page: this.current, query: this.query }, route);
    this.#show(route);
  }

  #show(route: Route): void {
    this.current = route.page;
    this.query = route.query;
    this.lastMode = this.modeNow() ?? this.lastMode;
  }

  /** Chooses the first page: the one in the address, or otherwise the one with which the person wants to start. */
  protected chooseStartRoute(): void {
    replaceRetiredAddress();
    const address = readAddress();
    if (isKnownPage(address.page) && this.allowed(address.page)) this.#show(address);
    else if (!address.page) this.#show(this.#preferredStart());
  }

  /** The page with which the person wants to start, or Today if its list, goal or view was deleted. */
  #preferredStart(): Route {
    const { data } = this.store;
    const openOn = data.settings.openOn ?? '';
    const [page = ''] = openOn.split(':', 1);
    const id = openOn.slice(page.length + 1);
    const isGone =
      ((page === 'list' || page === 'goal') && !boardRecord(data, { kind: page, id })) ||
      (page === 'views' && id !== '' && !recordById(data.dashboards, id));
    return isGone ? home : this.#destination(page, id);
  }

  /** Opens the page of the address after it was changed by hand, by a link or by Back. */
  protected followAddress(): void {
    if (replaceRetiredAddress()) {
      this.#moveTo(home);
      return;
    }
    const hash = readAddress();
    // The address without a page belongs to the page with which the application started. Back finally returns there.
    const address = hash.page ? hash : this.#preferredStart();
    if (!isKnownPage(address.page)) {
      replaceAddress(this.#address);
      return;
    }
    if (!this.allowed(address.page)) {
      this.go(home.page);
      return;
    }
    if (address.page === this.current && address.query === this.#query.value) return;
    this.#moveTo(address);
  }

  /** Whether a page is available. */
  allowed(page: string): boolean {
    if (!hasScreen(resolveAlias(page))) return false;
    const { data } = this.store;
    if (page === 'admin') return isAdminEmail(this.sync?.email ?? this.sync?.storedEmail);
    if (page === 'chat' && assistantOffered(data)) return true;
    if (page === 'tags' || page === 'tag') return tagsOn(data);
    return isPageAllowed(page, modeOfPage(page), experimentalOn(data));
  }

  /** The available modes. */
  modesShown(): ModeId[] {
    const on = experimentalOn(this.store.data);
    return modeTable.flatMap(({ id }) => (isViewAllowed(id, on) ? [id] : []));
  }

  /** The mode that the frame shows. */
  get mode(): ModeId {
    const mode = this.modeNow() ?? this.lastMode;
    return this.modesShown().includes(mode) ? mode : 'do';
  }

  /** The mode of the current page. Undefined if the page has none. */
  modeNow(): ModeId | undefined {
    const mode = this.rawModeNow();
    return !mode || this.modesShown().includes(mode) ? mode : 'do';
  }

  /**
   * The mode of the current page, even if the mode isn't available. A shared notebook belongs to the mode for notes.
   */
  rawModeNow(): ModeId | undefined {
    const shares = this.current === 'shared' ? framePieces.sharing?.(this.store)?.incoming() : undefined;
    const share = shares?.find(({ id }) => id === this.query);
    return share?.board_kind === 'notebook' ? 'notes' : modeOfPage(this.current);
  }

  /** The pages of a mode in the sidebar, the sheets of a phone, and the lists behind the mode buttons. */
  pagesOfMode(mode: ModeId): PageEntry[] {
    return pageTable.filter(
      ({ id }) =>
        modeOfPage(id) === mode &&
        !pagesKeptOffSidebar.has(id) &&
        !this.store.isViewHidden(id) &&
        this.allowed(id),
    );
  }

  /** The pages of a mode and the person's links, in the person's order. */
  navEntries(mode: ModeId): NavEntry[] {
    const pages = this.pagesOfMode(mode).map(({ id }) => id);
    return applyNavOrder(navEntriesOf(pages, this.store.data.shortcuts), this.store.data.settings.navOrder);
  }

  /** The page with which a mode opens. If the mode has several pages, this is the one that the person has put first. */
  topPage(mode: ModeId, fallback: string): string {
    if (mode !== 'do' && mode !== 'orvane') return fallback;
    const first = this.navEntries(mode).find((entry) => entry.kind === 'view');
    return first?.viewId ?? fallback;
  }
}

/** The name that the person has given to a page, or otherwise its usual name. */
export function shownPageName(store: PlanStore, page: string, usual: string): string {
  return store.viewName(page, usual);
}
