import './list-picker.css';
import { searchForm } from '#foundation/text-match.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { moveFocus } from '#foundation/ui/focus.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardColor } from '#plan/lists/board-colour.ts';
import { groupedListOptions, type ListOption } from '#plan/lists/grouped-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';

// If there are more lists than this, the menu has a search field.
const mostWithoutSearch = 10;

/** The symbol of a list as in the sidebar: its glyph, or a dot in its colour. */
export function listGlyphMark(plan: PlanDocument, { board }: Pick<ListOption, 'board'>): HTMLElement {
  if (!board) return makeSpan('list-mark');
  const colour = boardColor(plan, board);
  return buildElement(
    'span',
    { class: 'list-mark' },
    board.glyph
      ? renderGlyph(board.glyph, colour, 15)
      : buildElement('span', { class: 'list-dot', style: { '--dot': colour } }),
  );
}

/** Opens a menu of lists beside a control. `onPick` is only called if another list is chosen. */
export function openListPicker(
  anchor: HTMLElement,
  store: Pick<PlanStore, 'data'>,
  currentId: string | null | undefined,
  onPick: (listId: string) => void,
  options: { forHabit?: boolean | undefined } = {},
): void {
  const groups = groupedListOptions(store.data, options);
  const hasSearch = groups.flatMap(({ lists }) => lists).length > mostWithoutSearch;

  openFieldPopover(
    anchor,
    (close) => {
      const optionFor = (list: ListOption) => {
        const isCurrent = list.id === currentId;
        return buildElement(
          'button',
          {
            class: isCurrent ? 'option list-option on' : 'option list-option',
            type: 'button',
            role: 'option',
            'aria-selected': String(isCurrent),
            onClick: () => {
              close();
              if (!isCurrent) onPick(list.id);
            },
          },
          listGlyphMark(store.data, list),
          makeSpan('one-line', list.label),
        );
      };
      const sections = groups.map(({ folder, lists }) => {
        const heading = folder === undefined ? null : makeDiv('list-folder', folder);
        const section = makeDiv('list-group', heading, lists.map(optionFor));
        section.role = 'group';
        section.ariaLabel = folder ?? null;
        return section;
      });
      const box = makeDiv('list-options', sections);
      box.role = 'listbox';
      box.ariaLabel = 'Lists';

      const all = [...box.querySelectorAll<HTMLElement>('.list-option')];
      const shown = () => all.filter(({ hidden }) => !hidden);
      const search = hasSearch && searchField(() => shown()[0]?.click());
      if (search) {
        search.addEventListener('input', () => {
          const typed = searchForm(search.value.trim());
          for (const option of all) option.hidden = !searchForm(option.textContent ?? '').includes(typed);
          for (const section of sections) {
            section.hidden = !section.querySelector('.list-option:not([hidden])');
          }
        });
      }
      const first = all.find((option) => option.classList.contains('on')) ?? all[0];
      const focused = search && !isTouchScreen() ? search : first;
      if (focused) focused.autofocus = true;

      const content = makeDiv('list-picker', search, box);
      content.addEventListener('keydown', (event) => {
        const stops = search ? [search, ...shown()] : shown();
        moveFocus(stops, event);
      });
      return content;
    },
    'Choose a list',
  );
  document.querySelector('.list-picker .on')?.scrollIntoView({ block: 'nearest' });
}

function searchField(onEnter: () => void): HTMLInputElement {
  return buildElement('input', {
    class: 'cmp-input',
    type: 'text',
    placeholder: 'Find a list…',
    'aria-label': 'Find a list',
    autocomplete: 'off',
    spellcheck: 'false',
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      onEnter();
    },
  });
}
