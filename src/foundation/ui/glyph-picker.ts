import './glyph-picker.css';
import { glyphGroups, glyphWords, searchGlyphs } from '#foundation/glyphs.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { huePicker } from './colours.ts';
import { buildElement, type Child, makeButton, makeDiv, makeGroup, setChildren } from './element.ts';
import { openFloating } from './floating.ts';
import { keepFocus, moveFocusInRows } from './focus.ts';
import { renderGlyph } from './glyph.ts';
import { isTouchScreen } from './screen-mode.ts';
import { takeEscape } from './windows.ts';

export interface GlyphPickerOptions {
  value?: string | null | undefined;
  hue?: number | null | undefined;
  /** Called with undefined if the glyph is removed. */
  onPick: (glyph: string | undefined) => void;
  /** If given, the picker also offers colours. */
  onHue?: (hue: number | null) => void;
  /** The label of the option for no colour. Null if a colour is required. */
  hueNone?: string | null;
}

/** A picker with glyphs by group, a search, and optionally colours. */
export function buildGlyphPicker(options: GlyphPickerOptions): HTMLElement {
  const { onPick, onHue, hueNone = 'Match the pillar' } = options;
  let glyph = options.value;
  let hue = options.hue ?? null;

  const search = buildElement('input', {
    class: 'cmp-input glyph-search',
    type: 'search',
    placeholder: 'house, gym, money…',
    'aria-label': 'Find an icon',
    autocomplete: 'off',
    spellcheck: 'false',
  });
  const grid = makeDiv('glyph-grid');
  const hues = makeDiv('glyph-hues');
  const buttons = () => [...grid.querySelectorAll('button')];

  const pick = (picked: string) => {
    glyph = picked === glyph ? undefined : picked;
    markPicked();
    onPick(glyph);
  };
  const markPicked = () => {
    const all = buttons();
    const stop = all.find((button) => button.value === glyph) ?? all[0];
    for (const button of all) {
      button.classList.toggle('on', button.value === glyph);
      button.ariaPressed = String(button.value === glyph);
      // The grid is a single tab stop. Arrow keys move within it.
      button.tabIndex = button === stop ? 0 : -1;
    }
  };
  const row = (name: string, glyphs: readonly string[]) =>
    makeGroup(
      'glyph-row',
      name,
      glyphs.map((each) =>
        buildElement(
          'button',
          {
            class: 'glyph-choice',
            type: 'button',
            value: each,
            title: glyphWords(each),
            'aria-label': glyphWords(each),
            onClick: () => pick(each),
          },
          renderGlyph(each, undefined, 17),
        ),
      ),
    );
  const drawGrid = () => {
    const found = searchGlyphs(search.value);
    const sets = glyphGroups.map(({ label, glyphs }) => [
      makeDiv('glyph-heading', label),
      row(label, glyphs),
    ]);
    const none = makeDiv('glyph-none', 'Nothing by that name.');
    setChildren(grid, search.value.trim() ? (found.length ? row('Found', found) : none) : sets);
    markPicked();
  };
  const drawHues = () => {
    grid.style.setProperty('--glyph', hue === null ? 'var(--ink-soft)' : hueColor(hue));
    if (!onHue) return;
    const onPickHue = (picked: number | null) => {
      hue = picked;
      keepFocus(hues, drawHues);
      onHue(hue);
    };
    setChildren(hues, huePicker({ value: hue, onPick: onPickHue, inherit: hueNone ?? undefined }));
  };

  search.addEventListener('input', drawGrid);
  search.addEventListener('keydown', (event) => {
    const first = buttons()[0];
    if (event.key === 'ArrowDown') (buttons().find(({ tabIndex }) => tabIndex === 0) ?? first)?.focus();
    else if (event.key === 'Enter' && !event.isComposing && search.value.trim()) first?.click();
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
  grid.addEventListener('keydown', (event) => {
    const isFirstRow = event.key === 'ArrowUp' && document.activeElement === buttons()[0];
    if (isFirstRow) search.focus();
    else if (!moveFocusInRows(buttons(), event.key)) return;
    event.preventDefault();
  });
  takeEscape(search, () => {
    if (!search.value) return false;
    search.value = '';
    drawGrid();
    return true;
  });
  drawGrid();
  drawHues();
  return makeDiv('glyph-picker', search, grid, onHue && hues);
}

/** Focuses the search field of the picker that was opened last, unless this would open an on-screen keyboard. */
export function searchInGlyphPicker(): void {
  const search = [...document.querySelectorAll<HTMLElement>('.glyph-search')].at(-1);
  if (!isTouchScreen()) search?.focus({ preventScroll: true });
}

/** Opens the icon and colour picker beside a control. */
export function openGlyphPicker(anchor: HTMLElement, options: GlyphPickerOptions, done?: () => void): void {
  const dialog = buildElement(
    'div',
    {
      class: 'glyph-pop',
      role: 'dialog',
      'aria-modal': 'true',
      'aria-label': 'Icon and color',
      tabIndex: -1,
    },
    buildGlyphPicker(options),
  );
  openFloating({ element: dialog, anchor, onClose: done });
  dialog.focus({ preventScroll: true });
  searchInGlyphPicker();
}

/** A button that shows a glyph and opens the picker to change it. */
export function makeGlyphButton(
  className: string,
  face: Child,
  options: GlyphPickerOptions,
): HTMLButtonElement {
  const button = makeButton(
    `${className} glyph-btn`.trim(),
    (event) => {
      event.preventDefault();
      event.stopPropagation();
      openGlyphPicker(button, options);
    },
    face,
  );
  button.title = 'Change icon';
  button.ariaLabel = 'Change icon';
  return button;
}
