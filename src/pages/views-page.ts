/*
 * Draws either a message with a button or the form that names a new view, switched by one signal.
 * Creating a view adds it to the store and goes to its address.
 */
import './views-page.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { routeText } from '#shell/hooks.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

function nameForm(store: PlanStore, host: ViewHost, close: () => void): HTMLElement {
  const field = textInput('Name it — Money, Weekend, Deep work…');
  field.ariaLabel = 'Name of the view';
  const create = () => {
    // An empty or blank name just closes the form, so "Create" then does the same as "Cancel".
    const name = field.value.trim();
    close();
    if (name) host.go(routeText('views', store.addDashboard(name).id));
  };
  field.addEventListener('keydown', (event) => {
    // While text is being composed with an input method, Enter and Escape belong to that method
    // and must not end the form.
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    // Keeps handlers further up the page from acting on the same Enter or Escape.
    event.stopPropagation();
    if (event.key === 'Enter') create();
    else close();
  });
  return makeDiv(
    'views-new',
    field,
    makeDiv(
      'views-new-ends',
      makeButton('mini-btn', close, 'Cancel'),
      makeButton('mini-btn is-main', create, 'Create'),
    ),
  );
}

/**
 * The page that is shown while the person has no views of their own, or at the address of one that was deleted. A new
 * one is made here.
 */
export function renderViewsPage(store: PlanStore, host: ViewHost): HTMLElement {
  const isNaming = ownSignal('naming a view', false);
  const open = () => {
    isNaming.value = true;
    // Draws at once, because the field must be in the document before the next line can focus it.
    drawNow();
    document.querySelector<HTMLElement>('.views-new input')?.focus();
  };
  const close = () => {
    isNaming.value = false;
  };
  return makeDiv(
    'view views-page',
    buildElement('h1', { class: 'page-title' }, 'Views'),
    isNaming.value
      ? nameForm(store, host, close)
      : makeDiv(
          'views-none',
          buildElement('p', null, host.page.query ? 'That view is gone' : 'No views yet.'),
          emptyText(
            'A view is a page of your own: lists, goals and notes side by side, the way you need them.',
          ),
          makeButton('mini-btn is-main', open, '+ New view'),
        ),
  );
}
