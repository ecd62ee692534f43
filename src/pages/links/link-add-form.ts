import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { memo, ownSignal } from '#foundation/ui/parts.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { normalizeWebAddress } from '#foundation/web-addresses.ts';
import { sortedNotebooks } from '#notes/window/filing.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { pageDisplayTitle } from '#plan/notes/note-title.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { linkPages, newLinkId, type PageLink, type PageLinkType } from '#plan/pages/page-links.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

interface Choice {
  readonly type: PageLinkType;
  readonly target: string;
  readonly label: string;
}

/** The parts of the plan that a link can lead to, grouped by kind. */
function choicesOf(store: PlanStore): readonly (readonly [group: string, choices: readonly Choice[]])[] {
  const notebooks = sortedNotebooks(store);
  return [
    [
      'Lists',
      listBoards(store.data).map(({ kind, id, name }) => ({
        type: 'board',
        target: `${kind}:${id}`,
        label: name,
      })),
    ],
    ['Notebooks', notebooks.map(({ id, name }) => ({ type: 'notepad', target: id, label: name }))],
    [
      'Notebook pages',
      notebooks.flatMap(({ name, sections }) =>
        sections
          .flatMap(({ id }) => store.sectionPages(id))
          .map((page): Choice => {
            return { type: 'page', target: page.id, label: `${name} › ${pageDisplayTitle(page)}` };
          }),
      ),
    ],
    [
      'Pages',
      linkPages
        .filter(hasScreen)
        .map((id) => ({ type: 'view', target: id, label: store.viewName(id, pageLabel(id)) })),
    ],
    [
      'Your views',
      store.layouts(ownViewKey).map(({ id, name }) => ({ type: 'view', target: id, label: name })),
    ],
  ];
}

interface LinkTaker {
  readonly blockId: string;
  add(link: PageLink): void;
  close(): void;
}

/**
 * Asks where a new link should lead: to something in the plan or to a website. The form and its text are kept through
 * redraws of the page.
 */
export const renderLinkAddForm = memo(
  (_store, { blockId }) => blockId,
  (store: PlanStore, { add, close }: LinkTaker): HTMLElement => {
    const groups = choicesOf(store);
    const all = groups.flatMap(([, choices]) => choices);
    const addLink = (type: PageLinkType, target: string, label: string | null = null) =>
      add({ id: newLinkId(), type, target, label, hue: null });
    const select = buildElement(
      'select',
      { class: 'cmp-input', 'aria-label': 'What the link leads to' },
      buildElement('option', { value: '' }, 'Pick a list, notebook or page…'),
      groups.map(
        ([label, choices]) =>
          choices.length > 0 &&
          buildElement(
            'optgroup',
            { label },
            choices.map((choice) => buildElement('option', { value: all.indexOf(choice) }, choice.label)),
          ),
      ),
    );
    select.addEventListener('change', () => {
      const choice = select.value ? all[Number(select.value)] : undefined;
      if (choice) addLink(choice.type, choice.target);
    });

    // The form is drawn again when the lists and notes to choose from change, so the typed text is remembered.
    const typed = ownSignal('typed', { website: '', name: '' }).value;
    const website = textInput('Or a website — example.com', typed.website);
    website.ariaLabel = 'Website';
    website.inputMode = 'url';
    const name = textInput('Name it (optional)', typed.name);
    name.ariaLabel = 'Name of the link';
    const addWebsite = () => {
      const address = normalizeWebAddress(website.value);
      if (address) addLink('link', address, name.value.trim() || null);
      else if (website.value.trim()) showFieldError(website, 'That is not a web address I can open.');
      else showFieldError(website, 'Pick something above, or type an address.');
    };
    const keepTyped = () => Object.assign(typed, { website: website.value, name: name.value });
    for (const field of [website, name]) {
      field.addEventListener('input', keepTyped);
      field.addEventListener('keydown', (event) => {
        event.stopPropagation();
        if (event.key !== 'Enter' || event.isComposing) return;
        event.preventDefault();
        addWebsite();
      });
    }
    const form = makeDiv(
      'launch-panel',
      select,
      makeDiv('launch-field', website),
      name,
      makeDiv(
        'launch-acts',
        makeButton('mini-btn is-main', addWebsite, 'Add website'),
        makeButton('mini-btn', close, 'Cancel'),
      ),
    );
    takeEscape(form, () => {
      close();
      return true;
    });
    return form;
  },
);
