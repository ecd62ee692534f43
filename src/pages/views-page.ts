import './views-page.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { routeText } from '#shell/hooks.ts';
import { registerPagePieces, type ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Whether the field for the name of a new view is open.
let viewComposerOpen = false;

function nameForm(store: PlanStore, host: ViewHost): HTMLElement {
  const field = textInput('Name it — Money, Weekend, Deep work…');
  field.ariaLabel = 'Name of the view';
  const close = () => {
    viewComposerOpen = false;
  };
  const create = () => {
    const name = field.value.trim();
    if (!name) {
      close();
      return;
    }
    viewComposerOpen = false;
    host.go(routeText('views', store.addDashboard(name).id));
  };
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Enter') create();
    else close();
  });
  queueMicrotask(() => field.focus());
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

/** The page of own views while there are none: here the first one is made. */
function renderViewsPage(store: PlanStore, host: ViewHost): HTMLElement {
  const open = () => {
    viewComposerOpen = true;
  };
  return makeDiv(
    'view views-page',
    buildElement('h1', { class: 'page-title' }, 'Views'),
    viewComposerOpen
      ? nameForm(store, host)
      : makeDiv(
          'views-none',
          buildElement('p', null, 'No views yet.'),
          emptyText(
            'A view is a page of your own: lists, goals and notes side by side, the way you need them.',
          ),
          makeButton('mini-btn is-main', open, '+ New view'),
        ),
  );
}

registerPagePieces({ renderNoViewsPage: renderViewsPage });
