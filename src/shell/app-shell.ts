import './shell.css';
import './print.css';
import '#foundation/ui/double-click.ts';
import { localNotices } from '#device/notices.ts';
import { loadAhead } from '#foundation/ahead-of-use.ts';
import { todayKey } from '#foundation/dates.ts';
import { removeStoredKey } from '#foundation/device-storage.ts';
import { loadPatiently } from '#foundation/load-patiently.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { Reads, surroundings } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import { buildElement, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { bindGridKeys, redrawPart } from '#foundation/ui/focus.ts';
import { expectNewPage } from '#foundation/ui/late-press.ts';
import { Screen } from '#foundation/ui/parts.ts';
import { followChanges } from '#foundation/ui/redraw.ts';
import { followPageWidth, isPhoneWidth, phoneWidthQuery } from '#foundation/ui/screen-mode.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { overlayOpen } from '#foundation/ui/windows.ts';
import { returnToShareAfterSignIn, takeReturnPage } from './after-sign-in.ts';
import { restoreCurrentSpace } from './chosen-space.ts';
import { removeCaptureFab, renderCaptureFab } from './create-button.ts';
import { renderFrame } from './frame.ts';
import { showBetaWelcome } from './gates/beta-welcome.ts';
import { brandMark } from './gates/brand-marks.ts';
import { Gates } from './gates/gates.ts';
import { routeText } from './hooks.ts';
import { listenToKeys } from './keyboard.ts';
import { drawLayers, keepScrollPlaces, meetShell, placeFirstTime } from './layers.ts';
import { addPageHelpButton } from './page-help.ts';
import { buildScreen } from './page-views.ts';
import { phoneName, phoneTitle } from './phone/phone-title.ts';
import { applyPreferences } from './preferences.ts';
import { isAllInAccount } from './save-warning.ts';
import { keepScrolledParts } from './scrolled-parts.ts';
import { ShellCore } from './shell-core.ts';
import { closeAllOverPage } from './shell-state.ts';
import { sidebarCollapsed } from './sidebar/sidebar-collapsed.ts';
import { keepIdentity } from './start/identity.ts';
import { redrawOnReturn } from './start/resume.ts';
import { watchForNewBuild } from './start/web-update.ts';
import { markWelcomed, wasWelcomed } from './start/welcome.ts';
import { pageTable, soloPages } from './tables/pages.ts';
import { isField, leaveFieldWithPage } from './typing.ts';

const retiredModeKey = 'orvane.localmode.v1';
const brand = 'Orvane';

/**
 * What screen readers announce for a new page: its heading, and the name of the page if the heading only shows its
 * days.
 */
function arrivalWords(heading: HTMLElement | null, name: string): string {
  const words = heading?.ariaLabel ?? heading?.textContent?.trim() ?? '';
  if (words.includes(name)) return words;
  return name.includes(words) ? name : `${name}, ${words}`;
}

/**
 * Marks the title of a page if the top bar of a phone already shows the same text, unless that can only be changed in
 * the title, or is often too long for the bar.
 */
function hideRepeatedTitle(screen: HTMLElement, barTitle: string): void {
  const title = screen.querySelector('.page-title:not(.is-kept), .bbar-title');
  const [name = ''] = barTitle.toLowerCase().split(' - ', 1);
  const isRepeated = title?.textContent && foldSpaces(title.textContent).toLowerCase().startsWith(name);
  if (isRepeated) title.classList.add('is-dup-title');
}

function isScrolled(scroller: HTMLElement): boolean {
  return scroller.scrollTop > 0;
}

/** Draws the whole screen. Every drawing begins here, both at the start and after changes. */
export class AppShell extends ShellCore {
  readonly #gates = new Gates(this);
  #renderedDay = '';
  #wasShownIn = false;
  /** Whether the current redraw follows a press in the rail or the sidebar. They keep the focus then. */
  #isLedByFrame = false;
  /** The element of the current click. */
  #pressed: EventTarget | null = null;
  /** Whether the frame around the page has to be redrawn completely, and not only where its data has changed. */
  #isFrameDue = true;
  #isGreeting = false;
  #isTidyDue = true;
  readonly #frame = new Screen(this.root);
  #page = this.#newPage();
  /** The elements that can scroll the page: the whole document on a phone, and the main column on a wide screen. */
  readonly #scrollers: readonly HTMLElement[] = [this.main, document.documentElement];
  /**
   * Those that are scrolled, known from their scroll events. Reading their scroll position after a change would force a
   * layout.
   */
  readonly #scrolled = new Set<HTMLElement>();

  /** Puts the application on the page, and keeps it up to date from then on. */
  start(): void {
    removeStoredKey(retiredModeKey);
    meetShell(this);
    this.chooseStartRoute();
    addEventListener('hashchange', () => this.followAddress());
    listenToKeys(this);
    bindGridKeys(this.railEl, '.rail-btn');
    bindGridKeys(this.sidebar, '.nav-item');
    this.#notePresses();
    this.#noteScrolling();
    this.#saveOnLeaving();
    redrawOnReturn({
      drawnOn: () => this.#renderedDay,
      isDrawn: () => this.#isGated || (this.main.isConnected && this.main.childElementCount > 0),
      catchUp: (isNewDay) => {
        this.store.sweepActivity();
        if (isNewDay) this.store.fillLocalSeries();
      },
      reload: () => location.reload(),
    });
    queueMicrotask(() => {
      this.store.sweepActivity();
      this.store.fillLocalSeries();
    });
    watchForNewBuild(() => this.store.flush());
    keepIdentity(this.store, this.sync);
    matchMedia(phoneWidthQuery).addEventListener('change', () => surroundings.note());
    followPageWidth(this.main);
    this.store.subscribe(() => {
      this.#isTidyDue = true;
    });
    followChanges(this.root, this.#follow);
    this.#drawScreen(true);
    // This must happen at once. If the repair fails, the plan is set aside before anybody works on it.
    this.#tidy();
    void this.#startReminders();
    loadAhead();
  }

  /** Nothing rings before the page is there, so this code may come after it. */
  async #startReminders(): Promise<void> {
    const { showReminders } = await loadPatiently(() => import('./reminders.ts'));
    showReminders(this.store, this);
  }

  #addRegions(): void {
    const skip = buildElement(
      'a',
      {
        class: 'skip-link',
        href: '#main',
        onClick: (event) => {
          event.preventDefault();
          this.main.focus();
          this.main.scrollIntoView();
        },
      },
      'Skip to the page',
    );
    setChildren(this.root, skip, this.railEl, this.sidebar, this.main);
  }

  #notePresses(): void {
    const note = ({ target }: Event) => {
      this.#pressed = target;
      setTimeout(() => {
        this.#pressed = null;
      });
    };
    window.addEventListener('click', note, { capture: true });
  }

  #noteScrolling(): void {
    const note = ({ target }: Event) => {
      const from = target === document ? document.documentElement : target;
      const scroller = this.#scrollers.find((each) => each === from);
      if (!scroller) return;
      if (isScrolled(scroller)) this.#scrolled.add(scroller);
      else this.#scrolled.delete(scroller);
    };
    document.addEventListener('scroll', note, { capture: true, passive: true });
  }

  #saveOnLeaving(): void {
    const save = () => this.store.flushSync();
    const leave = () => {
      leaveFieldWithPage();
      save();
    };
    addEventListener('pagehide', leave);
    addEventListener('beforeunload', (event) => {
      save();
      // The browser asks the person to stay if neither the device nor the account has the latest changes. Whoever stays
      // goes on writing. Otherwise, this can be the last moment in Firefox, see `beforePageEnds`.
      if (this.store.saveError !== undefined && !isAllInAccount(this)) event.preventDefault();
      else leave();
    });
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'hidden') leave();
    });
  }

  get #isGated(): boolean {
    return document.documentElement.classList.contains('is-gated');
  }

  /** Draws the new page, and the parts around it that depend on the page. */
  #drawMove(): void {
    const parts = [this.main, this.railEl, this.sidebar];
    const part = parts.find((each) => each.contains(document.activeElement));
    this.#isLedByFrame = part !== undefined && part !== this.main;
    // A menu of the frame has already returned the focus there before it opened the new page.
    const isLedByMenu = this.#pressed instanceof Node && !part?.contains(this.#pressed);
    redrawPart(part ?? this.root, () => this.#drawScreen(true));
    if (isLedByMenu) this.enterPage();
  }

  /** Closes everything above the page and redraws it completely, because the plan now belongs to another person. */
  startOver(): void {
    localNotices.forget();
    closeAllOverPage();
    removeToasts();
    this.renderAnew();
  }

  #beginPage(): void {
    this.#page.end();
    this.#page = this.#newPage();
  }

  #newPage(): Screen {
    return new Screen(this.main, (draw) => {
      const placeParts = keepScrollPlaces(this.main);
      draw();
      placeParts(this.main);
    });
  }

  /** Redraws the screen completely, without the remembered state of its parts. */
  renderAnew(): void {
    this.#beginPage();
    this.#isFrameDue = true;
    this.#drawMove();
  }

  /** Redraws the parts whose data has changed. */
  readonly #follow = (): void => {
    const isHere = this.drawnRoute === routeText(this.current, this.query);
    if (isHere || this.#isGated) this.#drawScreen(false);
    else this.#drawMove();
  };

  /** Draws the screen, either completely or only the parts whose data has changed. */
  #drawScreen(isAnew: boolean): void {
    const { documentElement: page } = document;
    const scrolled = isAnew ? this.#scrollers.filter(isScrolled) : [...this.#scrolled];
    this.#renderedDay = todayKey();
    applyPreferences(this.store.data.settings);
    restoreCurrentSpace(this.store);
    if (this.#drawGate()) {
      document.title = brand;
      return;
    }
    this.#returnAfterSignIn();
    if (this.#showIn()) return;
    this.#greetSoon();
    if (this.#isTidyDue) queueMicrotask(() => this.#tidy());
    if (!this.sidebar.isConnected) this.#addRegions();

    const isSolo = soloPages.has(this.current);
    const isPhone = isPhoneWidth();
    page.dataset.page = this.current;
    page.classList.toggle('is-solo', isSolo);
    page.classList.toggle('is-side-collapsed', sidebarCollapsed());
    page.classList.toggle('is-phone', isPhone);
    if (this.#isFrameDue || !this.#frame.refresh()) this.#drawFrame();
    renderCaptureFab(this);
    // Elements that stay move to the new screen one by one, and the page is short for a moment. The prop keeps its
    // height, so that the scroll position isn't lost, and the browser must not scroll after one of the elements.
    const prop = makeDiv('page-prop');
    if (scrolled.length > 0) this.main.append(prop);
    const { drawnRoute } = this;
    const placeParts = keepScrolledParts(scrolled);
    this.main.style.overflowAnchor = 'none';
    try {
      if (isAnew || !this.#page.refresh()) this.#drawPage(scrolled);
      this.#finishTitle();
    } finally {
      this.main.style.removeProperty('overflow-anchor');
      // Another page has its own places.
      if (drawnRoute === this.drawnRoute) placeParts();
      prop.remove();
    }
    drawLayers(this);
  }

  readonly #drawFrame = (): void => {
    this.#isFrameDue = false;
    this.#frame.draw(() => {
      renderFrame(this);
      return this.root;
    });
  };

  /** Draws a gate, such as the sign-in card, if there is one. Returns whether there is. */
  #drawGate(): boolean {
    const clear = () => {
      closeAllOverPage();
      removeCaptureFab();
      removeToasts();
    };
    // The gate's reads are recorded separately. Otherwise, changes to what it has read wouldn't cause a redraw.
    const gate = Reads.of(() => this.#gates.draw(clear)).result;
    if (gate === 'sign-in') returnToShareAfterSignIn();
    return gate !== undefined;
  }

  /** Opens the page that was requested before the person signed in. */
  #returnAfterSignIn(): void {
    const hash = takeReturnPage();
    if (hash === undefined) return;
    history.replaceState(history.state, '', hash);
    this.chooseStartRoute();
  }

  /** Welcomes a new person, as soon as their plan has been synced and they aren't typing or using a window. */
  #greetSoon(): void {
    const { store, sync, options } = this;
    if (this.#isGreeting || store.data.settings.betaNoticeSeen || !hasServerPart('feedback')) return;
    this.#isGreeting = true;
    let triesLeft = 60;
    const greet = () => {
      const isBehind = Boolean(sync?.configured && !sync.facts.lastSyncedAt);
      const isWaiting = isBehind || isField(document.activeElement) || overlayOpen();
      if (isWaiting && !this.#isGated && triesLeft-- > 0) {
        setTimeout(greet, 500);
        return;
      }
      this.#isGreeting = false;
      if (isWaiting || this.#isGated) return;
      showBetaWelcome(store, () => this.openFeedback(), brandMark, options.start);
    };
    setTimeout(greet, 400);
  }

  /**
   * Repairs what earlier versions and other devices have left in the plan. Does nothing if the plan hasn't changed
   * since the last time.
   */
  #tidy(): void {
    if (!this.#isTidyDue || this.#isGated) return;
    this.#isTidyDue = false;
    const { store } = this;
    store.retireListBlocks();
    store.ensureViewSkeleton();
    store.removeHeaderItems();
    store.removeRetiredPlayBlocks();
    store.mergeTwinTasks();
    this.#tellEarnedPages();
  }

  #tellEarnedPages(): void {
    const earned = this.store.revealEarnedViews();
    const labels = pageTable
      .filter(({ id }) => earned.includes(id) && this.allowed(id))
      .map(({ label }) => label);
    if (labels.length === 0) return;
    this.toast(`${labels.join(', ')} ${labels.length === 1 ? 'is' : 'are'} in your sidebar now.`);
  }

  /** Opens Today on a person's first visit. Returns whether that has drawn the page. */
  #showIn(): boolean {
    const { demo, start } = this.options;
    if (this.#wasShownIn || !(start || (!demo && !wasWelcomed()))) return false;
    this.#wasShownIn = true;
    if (!start) markWelcomed();
    // A link to something shared takes precedence.
    if (this.current === 'today' || this.current === 'shared') return false;
    this.go('today');
    return true;
  }

  /**
   * Adds the parts that all titles have, since the title may have just been redrawn, and updates the name of the
   * browser tab.
   */
  #finishTitle(): void {
    document.title = `${phoneName(this)} · ${brand}`;
    addPageHelpButton(this.current, this.main);
    if (isPhoneWidth()) hideRepeatedTitle(this.main, phoneTitle(this));
  }

  #drawPage(scrolled: readonly HTMLElement[]): void {
    const { main, current } = this;
    const route = routeText(current, this.query);
    const isFirst = this.drawnRoute === undefined;
    const isArriving = route !== this.drawnRoute;
    const placeParts = isArriving ? placeFirstTime : keepScrollPlaces(main);

    // The remembered state belongs to the parts of the previous page.
    if (isArriving) {
      this.#beginPage();
      expectNewPage();
    }
    const screen = this.#page.draw(() => {
      const next = buildScreen(this);
      // Before it is on the page, where the browser would scroll after what the title pushes down.
      if (isPhoneWidth()) hideRepeatedTitle(next, phoneTitle(this));
      return next;
    });
    setChildren(main, screen);
    this.drawnRoute = route;

    // Replacing the content doesn't reset the scroll position.
    for (const scroller of isArriving ? scrolled : []) scroller.scrollTop = 0;
    placeParts(main);
    // The pressed element is gone, so the focus moves to the new page.
    const isFocusFree = !this.#isLedByFrame && document.activeElement === document.body;
    if (isArriving && !isFirst && isFocusFree) main.focus({ preventScroll: true });
    if (isArriving && !isFirst) {
      const name = phoneName(this);
      sayAloud(() => arrivalWords(main.querySelector('h1'), name));
    }
  }
}
