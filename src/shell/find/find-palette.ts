import './find-palette.css';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { isUndoKey } from '#foundation/ui/fields.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { effect } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { type OpenWindow, openWindow } from '#foundation/ui/windows.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  describeSearchFilters,
  isTypingFilterToken,
  suggestSearchFilters,
} from '#plan/search/filter-suggestions.ts';
import { matchSearchFilters, parseSearchFilters, type SearchFilters } from '#plan/search/filter-tokens.ts';
import { findAnything, type SearchResult, tasksFound } from '#plan/search/search.ts';
import {
  canShowResult,
  openResult,
  type PaletteShell,
  paletteKindLabels,
  paletteStartItems,
  plannerShortcuts,
} from './palette-items.ts';
import { sharedCandidates } from './shared-results.ts';

const mostResults = 12;
const mostSuggestions = 6;

const keyCap = (key: string) => buildElement('kbd', null, key);

/** Describes the filters of a query, with a warning for each unknown value. */
function previewOf(filters: SearchFilters, text: string): Child {
  if (!filters.filtered && !filters.unknown.length) return null;
  const sentence = describeSearchFilters(filters);
  return [
    sentence && makeSpan('chip', sentence),
    filters.unknown.map((token) => makeSpan('chip is-warn', `no “${token}” — nothing matches`)),
    text && makeSpan('chip', `matching “${text}”`),
  ];
}

/** The search box above the page. */
class FindPalette {
  readonly overlay: HTMLElement;
  readonly box: HTMLElement;
  readonly #shell: PaletteShell;
  readonly #input = buildElement('input', {
    class: 'capture-input',
    type: 'text',
    role: 'combobox',
    placeholder: 'Find anything…',
    autocomplete: 'off',
    spellcheck: 'false',
    enterKeyHint: 'go',
    'aria-label': 'Find anything',
    'aria-autocomplete': 'list',
    'aria-haspopup': 'grid',
    'aria-controls': 'palette-results',
  });
  readonly #preview = makeDiv('capture-preview');
  readonly #results = buildElement('div', {
    class: 'capture-results',
    id: 'palette-results',
    role: 'grid',
    'aria-label': 'Results',
  });
  readonly #suggestions = makeDiv('capture-suggestions');
  readonly #hint = makeDiv('capture-hint');

  #items: readonly SearchResult[] = [];
  /** How many results there are, also beyond those that are shown. */
  #count = 0;
  #rows: readonly HTMLElement[] = [];
  #highlighted = -1;
  /** Searches again for the typed text. Changes to the plan do this automatically. */
  readonly #refresh: () => void;

  constructor(shell: PaletteShell, typed: string) {
    this.#shell = shell;
    this.#input.value = typed;
    this.#input.addEventListener('input', () => this.#onInput());
    const close = makeButton('icon-btn capture-x', closeFindPalette, buildIcon(iconPaths.x, 18));
    close.ariaLabel = 'Close';
    this.box = buildElement(
      'div',
      {
        class: 'capture',
        role: 'dialog',
        'aria-modal': 'true',
        'aria-label': 'Find anything',
        // A press in the box must not take the focus from the field, because that would close a phone's keyboard.
        onMouseDown: (event) => {
          if (event.target !== this.#input) event.preventDefault();
        },
        onKeyDown: (event) => {
          // From an empty search, nothing is undone in the plan.
          if (isUndoKey(event)) event.stopPropagation();
          if (!event.isComposing && this.#onKey(event)) event.preventDefault();
        },
      },
      makeDiv('capture-field', buildIcon(iconPaths.search, 20), this.#input, close),
      this.#preview,
      this.#results,
      this.#suggestions,
      this.#hint,
    );
    this.overlay = makeDiv('overlay', this.box);
    this.#refresh = effect(this.#results, () => this.#look());
  }

  /** The text that was typed. */
  get typed(): string {
    return this.#input.value;
  }

  focus(): void {
    this.#input.focus();
    if (this.#input.value) this.#input.select();
  }

  #onKey({ key, ctrlKey, target }: KeyboardEvent): boolean {
    const last = this.#items.length - 1;
    if (key === 'ArrowDown' || (ctrlKey && key === 'n')) {
      this.#highlight(Math.min(this.#highlighted + 1, last));
    } else if (key === 'ArrowUp' || (ctrlKey && key === 'p')) {
      this.#highlight(Math.max(this.#highlighted - 1, -1));
    } else if (key === 'Enter' && target === this.#input) {
      const isAsked = this.#highlighted >= 0 || this.#input.value.trim() !== '';
      this.#open(isAsked ? this.#items[Math.max(0, this.#highlighted)] : undefined);
    } else return false;
    return true;
  }

  #onInput(): void {
    this.#highlight(-1);
    this.#items = [];
    this.#refresh();
    this.#results.scrollTop = 0;
    sayAloud(() => this.#found());
  }

  /** Searches for the typed text in the current plan. The selected result stays selected. */
  #look(): void {
    const { data } = this.#shell.store;
    const typed = this.#input.value.trim();
    const filters = parseSearchFilters(data, typed);
    const text = filters.text.trim();
    const chosen = this.#items[this.#highlighted];
    // Until something else is typed, the rows keep their places, also that of a ticked task: the next press is for what
    // is shown. The map has each result once, at its first place.
    const results = [...this.#items, ...this.#find(filters, text)];
    this.#items = [...new Map(results.map((item) => [`${item.kind} ${item.id}`, item])).values()];
    this.#highlighted = this.#items.findIndex(({ kind, id }) => kind === chosen?.kind && id === chosen.id);
    setChildren(this.#preview, previewOf(filters, text));
    this.#drawRows();
    this.#drawSuggestions(typed);
    this.#drawHint(text ? 'nothing matches' : filters.filtered && 'nothing is in that state');
  }

  /** The number of results and the first one, for screen readers. Enter opens the first one. */
  #found(): string | undefined {
    const [first] = this.#items;
    if (!this.overlay.isConnected || !this.#input.value.trim()) return undefined;
    return first ? `${this.#count} found: ${paletteKindLabels[first.kind]} ${first.title}` : 'Nothing found';
  }

  #find(filters: SearchFilters, text: string): readonly SearchResult[] {
    const isFiltered = filters.filtered || filters.unknown.length > 0;
    this.#count = 0;
    if (!text && !isFiltered) return paletteStartItems(this.#shell);
    const { data } = this.#shell.store;
    const day = todayKey();
    const only = (task: Task) => matchSearchFilters(data, task, filters, day);
    const { results, count } = findAnything(data, text, mostResults, {
      ...(isFiltered && { only }),
      also: sharedCandidates(this.#shell.store),
      canShow: (result) => canShowResult(this.#shell, result),
    });
    const shortcuts = isFiltered ? [] : plannerShortcuts(this.#shell, text);
    this.#count = count + shortcuts.length;
    return [...results, ...shortcuts].sort((one, other) => other.score - one.score).slice(0, mostResults);
  }

  #highlight(index: number): void {
    if (index === this.#highlighted) return;
    this.#rows[this.#highlighted]?.classList.remove('on');
    this.#highlighted = index;
    this.#markHighlighted();
    this.#rows[index]?.scrollIntoView({ block: 'nearest' });
    this.#drawHint();
  }

  #markHighlighted(): void {
    const row = this.#rows[this.#highlighted];
    row?.classList.add('on');
    if (row) this.#input.setAttribute('aria-activedescendant', row.id);
    else this.#input.removeAttribute('aria-activedescendant');
  }

  #drawRows(): void {
    const ticks = this.#items.map((item) => this.#tickBox(item));
    const hasTicks = ticks.some((box) => box instanceof HTMLButtonElement);
    this.#rows = this.#items.map((item, index) => {
      const kind = paletteKindLabels[item.kind];
      return buildElement(
        'div',
        {
          class: item.muted ? 'capture-row is-muted' : 'capture-row',
          id: `palette-row-${index}`,
          role: 'row',
          onClick: (event) => {
            if (!(event.target instanceof Element && event.target.closest('.capture-tick'))) this.#open(item);
          },
          // Only when the pointer moves. A row that appears below a resting pointer must not be selected.
          onMouseMove: () => this.#highlight(index),
        },
        hasTicks && buildElement('span', { role: 'gridcell' }, ticks[index]),
        buildElement('span', { class: 'capture-kind', role: 'gridcell' }, kind),
        buildElement(
          'span',
          { class: 'capture-what', role: 'gridcell' },
          makeSpan('capture-title one-line', item.title),
          item.detail && makeSpan('capture-detail one-line', item.detail),
        ),
      );
    });
    setChildren(this.#results, this.#rows);
    this.#results.hidden = this.#rows.length === 0;
    this.#input.ariaExpanded = String(this.#rows.length > 0);
    this.#markHighlighted();
  }

  #tickBox({ kind, id, title }: SearchResult): HTMLElement {
    const status = kind === 'task' ? recordById(this.#shell.store.data.tasks, id)?.status : undefined;
    if (status !== 'open' && status !== 'done') return makeSpan('capture-gap');
    const isDone = status === 'done';
    const name = isDone ? 'Mark not done' : 'Mark done';
    const className = isDone ? 'capture-tick on' : 'capture-tick';
    const box = makeButton(className, () => this.#tick(id, isDone), isDone && '✓');
    box.title = name;
    box.ariaLabel = `${name}: ${title}`;
    box.tabIndex = -1;
    return box;
  }

  #tick(taskId: string, wasDone: boolean): void {
    const { store, toast } = this.#shell;
    store.toggleTaskDone(taskId);
    this.#input.focus();
    toast(wasDone ? 'Marked not done' : 'Marked done', 'Undo', () => {
      store.undo();
      // The button in the toast had the focus, and the toast disappears.
      if (this.overlay.isConnected) this.#input.focus();
    });
  }

  #drawSuggestions(typed: string): void {
    const { data } = this.#shell.store;
    const day = todayKey();
    const find = (filters: SearchFilters) =>
      tasksFound(data, filters.text, (task) => matchSearchFilters(data, task, filters, day));
    const offered = isTypingFilterToken(typed)
      ? suggestSearchFilters(data, typed, find, day, mostSuggestions)
      : [];
    const chips = offered.map(({ label, insert, count, hint }) => {
      const complete = () => {
        this.#input.value = `${insert} `;
        this.#input.focus();
        this.#onInput();
      };
      const className = count ? 'capture-chip' : 'capture-chip is-empty';
      const chip = makeButton(className, complete, label, makeSpan('capture-count', count));
      chip.title = hint;
      return chip;
    });
    setChildren(this.#suggestions, chips);
  }

  /** Shows which keys can be used, and how many results there are besides, or why nothing was found. */
  #drawHint(reason?: string | false): void {
    const cancel = makeSpan('', keyCap('Esc'), ' to cancel');
    if (!this.#items.length) {
      setChildren(this.#hint, reason && makeSpan('capture-none', reason), cancel);
      return;
    }
    // Without any text or selection, Enter only closes the palette.
    const opens = this.#highlighted >= 0 ? ' to open' : this.#input.value.trim() && ' to open the first';
    const more = this.#count - this.#items.length;
    setChildren(
      this.#hint,
      more > 0 && makeSpan('capture-none', `and ${more} more`),
      opens && makeSpan('', keyCap('Enter'), opens),
      makeSpan('', keyCap('↑↓'), ' to choose'),
      cancel,
    );
  }

  #open(item: SearchResult | undefined): void {
    closeWithoutText();
    if (item) openResult(this.#shell, item);
  }
}

let opened: OpenWindow | undefined;
/** The text when the palette was last closed without opening a result. */
let draft = '';

/** Closes the palette and keeps the typed text for the next time. */
function closeFindPalette(): void {
  opened?.close();
}

function closeWithoutText(): void {
  closeFindPalette();
  draft = '';
}

/** Opens the palette, unless it is already open. */
export function openFindPalette(shell: PaletteShell): void {
  if (opened?.isOpen) return;
  const palette = new FindPalette(shell, draft);
  opened = openWindow({
    box: palette.box,
    backdrop: palette.overlay,
    focus: null,
    onLeave: (way) => (way === 'escape' ? closeWithoutText() : closeFindPalette()),
    onClose: () => {
      draft = palette.typed;
    },
  });
  palette.focus();
}
