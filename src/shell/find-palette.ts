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
import { holdTab } from '#foundation/ui/focus.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import {
  describeSearchFilters,
  isTypingFilterToken,
  suggestSearchFilters,
} from '#tasks/model/filter-suggestions.ts';
import { matchSearchFilters, parseSearchFilters, type SearchFilters } from '#tasks/model/filter-tokens.ts';
import { findAnything, type SearchResult } from '#tasks/model/search.ts';
import { cells, onLeavePage } from './cells.ts';
import {
  canShowResult,
  openResult,
  type PaletteShell,
  paletteKindLabels,
  paletteStartItems,
} from './palette-items.ts';

const mostResults = 12;
const mostSuggestions = 6;

const keyCap = (key: string) => buildElement('kbd', null, key);

/** Closes the palette and keeps what was typed for the next time. */
export function closeFindPalette(): void {
  const overlay = document.querySelector('.overlay');
  if (!overlay) return;
  cells.paletteDraftText = overlay.querySelector('input')?.value ?? '';
  removePalette(overlay);
}

function removePalette(overlay: Element): void {
  overlay.remove();
  const release = cells.paletteBackRelease;
  cells.paletteBackRelease = undefined;
  release?.();
}

/** The filters of a query in words, with a warning for each that names nothing. */
function previewOf(filters: SearchFilters, text: string): Child {
  if (!filters.filtered && !filters.unknown.length) return null;
  const sentence = describeSearchFilters(filters);
  return [
    sentence && makeSpan('chip', sentence),
    filters.unknown.map((token) => makeSpan('chip is-warn', `no “${token}” — nothing matches`)),
    text && makeSpan('chip', `matching “${text}”`),
  ];
}

/** Opens the box in which anything can be found, unless it is open. */
export function openFindPalette(shell: PaletteShell): void {
  if (document.querySelector('.overlay')) return;
  const { store, rerender, toast } = shell;
  let items: readonly SearchResult[] = [];
  let rows: readonly HTMLElement[] = [];
  let highlighted = -1;

  const input = buildElement('input', {
    class: 'capture-input',
    type: 'text',
    role: 'combobox',
    placeholder: 'Find anything…',
    autocomplete: 'off',
    spellcheck: 'false',
    enterkeyhint: 'go',
    value: cells.paletteDraftText,
    'aria-label': 'Find anything',
    'aria-autocomplete': 'list',
    'aria-haspopup': 'grid',
    'aria-controls': 'palette-results',
  });
  cells.paletteDraftText = '';
  const preview = makeDiv('capture-preview');
  const results = buildElement('div', {
    class: 'capture-results',
    id: 'palette-results',
    role: 'grid',
    'aria-label': 'Results',
  });
  const suggestions = makeDiv('capture-suggestions');
  const hint = makeDiv('capture-hint');

  const showHint = (filters?: SearchFilters, text = '') => {
    const cancel = [keyCap('Esc'), ' to cancel'];
    if (items.length) {
      // Nothing typed and nothing chosen: Enter then opens nothing.
      const opens = highlighted >= 0 ? ' to open' : input.value.trim() && ' to open the first';
      setChildren(
        hint,
        opens && makeSpan('', keyCap('Enter'), opens),
        makeSpan('', keyCap('↑↓'), ' to choose'),
        makeSpan('', cancel),
      );
      return;
    }
    const reason = text ? 'nothing matches' : filters?.filtered && 'nothing is in that state';
    setChildren(hint, reason && makeSpan('capture-none', reason), makeSpan('', cancel));
  };

  const highlight = (index: number) => {
    if (index === highlighted) return;
    rows[highlighted]?.classList.remove('on');
    highlighted = index;
    const row = rows[index];
    row?.classList.add('on');
    row?.scrollIntoView({ block: 'nearest' });
    if (row) input.setAttribute('aria-activedescendant', row.id);
    else input.removeAttribute('aria-activedescendant');
    showHint();
  };

  const open = (item: SearchResult | undefined) => {
    removePalette(overlay);
    if (item) openResult(shell, item);
  };

  const tick = (taskId: string, isDone: boolean) => {
    store.toggleTaskDone(taskId);
    rerender();
    refresh();
    input.focus();
    toast(isDone ? 'Marked not done' : 'Marked done', 'Undo', () => {
      store.undo();
      rerender();
      if (overlay.isConnected) refresh();
    });
  };

  const tickBox = ({ kind, id, title }: SearchResult): HTMLElement => {
    const status = kind === 'task' ? recordById(store.data.tasks, id)?.status : undefined;
    if (status !== 'open' && status !== 'done') return makeSpan('capture-gap');
    const isDone = status === 'done';
    const name = isDone ? 'Mark not done' : 'Mark done';
    const box = makeButton(
      isDone ? 'capture-tick on' : 'capture-tick',
      () => tick(id, isDone),
      isDone && '✓',
    );
    box.title = name;
    box.ariaLabel = `${name}: ${title}`;
    box.tabIndex = -1;
    return box;
  };

  const drawRows = () => {
    const ticks = items.map(tickBox);
    const hasTicks = ticks.some((box) => box instanceof HTMLButtonElement);
    rows = items.map((item, index) => {
      const kind = paletteKindLabels[item.kind];
      return buildElement(
        'div',
        {
          class: item.muted ? 'capture-row is-muted' : 'capture-row',
          id: `palette-row-${index}`,
          role: 'row',
          onClick: (event) => {
            if (!(event.target instanceof Element && event.target.closest('.capture-tick'))) open(item);
          },
          // Only when the pointer moves: rows that appear under a resting one are not meant by it.
          onMouseMove: () => highlight(index),
        },
        hasTicks && buildElement('span', { role: 'gridcell' }, ticks[index]),
        buildElement('span', { class: 'capture-kind', role: 'gridcell' }, kind),
        buildElement(
          'span',
          { class: 'capture-what', role: 'gridcell' },
          makeSpan('capture-title', item.title),
          // Many are told by their kind alone.
          item.detail &&
            item.detail.toLowerCase() !== kind.toLowerCase() &&
            makeSpan('capture-detail', item.detail),
        ),
      );
    });
    setChildren(results, rows);
    results.hidden = rows.length === 0;
    input.ariaExpanded = String(rows.length > 0);
  };

  const drawSuggestions = (typed: string) => {
    const offered = isTypingFilterToken(typed)
      ? suggestSearchFilters(store.data, typed, todayKey(), mostSuggestions)
      : [];
    setChildren(
      suggestions,
      offered.map(({ label, insert, count, hint: title }) => {
        const chip = makeButton(
          count ? 'capture-chip' : 'capture-chip is-empty',
          () => {
            input.value = `${insert} `;
            input.focus();
            onInput();
          },
          label,
          makeSpan('capture-count', count),
        );
        chip.title = title;
        return chip;
      }),
    );
  };

  const refresh = () => {
    const typed = input.value.trim();
    const filters = parseSearchFilters(store.data, typed);
    const text = filters.text.trim();
    const isFiltered = filters.filtered || filters.unknown.length > 0;
    if (!text && !isFiltered) items = paletteStartItems(shell);
    else {
      const day = todayKey();
      const only = (task: Parameters<typeof matchSearchFilters>[1]) =>
        matchSearchFilters(store.data, task, filters, day);
      items = findAnything(store.data, text, mostResults, isFiltered ? { only } : {}).filter((result) =>
        canShowResult(shell, result),
      );
    }
    if (highlighted >= items.length) highlighted = -1;
    setChildren(preview, previewOf(filters, text));
    drawRows();
    rows[highlighted]?.classList.add('on');
    drawSuggestions(typed);
    showHint(filters, text);
  };

  const onInput = () => {
    highlight(-1);
    refresh();
    results.scrollTop = 0;
  };
  input.addEventListener('input', onInput);

  const onEnter = () => {
    if (highlighted >= 0) open(items[highlighted]);
    else open(input.value.trim() ? items[0] : undefined);
  };

  const box = buildElement(
    'div',
    {
      class: 'capture',
      role: 'dialog',
      'aria-modal': 'true',
      'aria-label': 'Find anything',
      // The field keeps the focus, and a phone its keyboard, while something in the box is pressed.
      onMouseDown: (event) => {
        if (event.target !== input) event.preventDefault();
      },
      onKeyDown: (event) => {
        event.stopPropagation();
        if (event.isComposing) return;
        const next = event.key === 'ArrowDown' || (event.ctrlKey && event.key === 'n');
        const previous = event.key === 'ArrowUp' || (event.ctrlKey && event.key === 'p');
        if (event.key === 'Escape') removePalette(overlay);
        else if (next) highlight(Math.min(highlighted + 1, items.length - 1));
        else if (previous) highlight(Math.max(highlighted - 1, -1));
        else if (event.key === 'Enter' && event.target === input) onEnter();
        else {
          holdTab(box, event);
          return;
        }
        event.preventDefault();
      },
    },
    makeDiv(
      'capture-field',
      buildIcon(iconPaths.search, 20),
      input,
      buildElement(
        'button',
        { class: 'icon-btn capture-x', type: 'button', 'aria-label': 'Close', onClick: closeFindPalette },
        buildIcon(iconPaths.x, 18),
      ),
    ),
    preview,
    results,
    suggestions,
    hint,
  );
  const overlay = makeDiv('overlay', box);
  overlay.addEventListener('pointerdown', (event) => {
    if (event.target !== overlay) return;
    // The click that follows would press what lies under the box.
    event.preventDefault();
    overlay.addEventListener('click', closeFindPalette, { once: true });
  });

  refresh();
  document.body.append(overlay);
  cells.paletteBackRelease = pushOverlayHistory(() => {
    cells.paletteBackRelease = undefined;
    closeFindPalette();
  });
  input.focus();
  if (input.value) input.select();
}

onLeavePage(closeFindPalette);
