import './help-page.css';
import { buildConfig } from '#foundation/build-settings.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { Reads, Signal } from '#foundation/signals.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { feedbackForm, feedbackThanks, type Writer } from './feedback-form.ts';
import { helpArticle, helpShelves, offeredArticles } from './help-content.ts';
import { type HelpArticle, renderHelpText } from './help-text.ts';

type Column = 'start' | 'contact';

/** The column that a phone shows. */
const shownColumn = new Signal<Column>('start');

const columnLabels: Readonly<Record<Column, string>> = { start: 'Getting started', contact: 'Contact' };

/** The heading of a column. A phone leaves it out if its tab has the same label. */
function columnHead(label: string): Child {
  const isSaid = isPhoneWidth() && Object.values(columnLabels).includes(label);
  return !isSaid && buildElement('h2', null, label);
}

function articleLinks({ go }: PageContext): Child {
  return helpShelves.map((shelf) => [
    columnHead(shelf.label),
    makeDiv(
      'help-links',
      offeredArticles(shelf).map(({ id, title }) =>
        makeButton('help-link', () => go('start', id), makeSpan('', title), makeSpan('help-link-mark', '›')),
      ),
    ),
  ]);
}

/** The feedback form or its thanks. The element is kept through redraws, with everything typed in it. */
let contact: { readonly email: string; readonly element: HTMLElement } | undefined;

function contactForm(writer: Writer): HTMLElement {
  if (contact?.email === writer.email) return contact.element;
  const element = makeDiv('help-contact');
  const showForm = () => setChildren(element, feedbackForm(writer, 8, showThanks));
  const showThanks = () => {
    const isWithin = element.contains(document.activeElement) || document.activeElement === document.body;
    const writeAnother = () => {
      showForm();
      element.querySelector('textarea')?.focus();
    };
    const again = makeButton('mini-btn', writeAnother, 'Send another');
    setChildren(element, buildElement('p', { role: 'status' }, feedbackThanks), again);
    // The pressed button is gone. The focus moves on only if it hasn't gone elsewhere in the meantime.
    if (isWithin) again.focus({ preventScroll: true });
  };
  // The form reads the stored draft. Without this, the whole page would be redrawn with every typed letter.
  Reads.of(showForm);
  contact = { email: writer.email, element };
  return element;
}

function mailLine(): Child {
  const { supportEmail } = buildConfig;
  if (!supportEmail) return null;
  const link = buildElement('a', { href: `mailto:${supportEmail}` }, supportEmail);
  return buildElement('p', { class: 'help-mail' }, hasServerPart('feedback') ? 'Or email ' : 'Email ', link);
}

/** The columns that have any content. */
const columnsHere: readonly Column[] =
  hasServerPart('feedback') || buildConfig.supportEmail ? ['start', 'contact'] : ['start'];

function renderColumn(column: Column, context: PageContext): HTMLElement {
  if (column === 'start') return makeDiv('help-column', articleLinks(context));
  const { sync } = context;
  return makeDiv(
    'help-column',
    columnHead(columnLabels.contact),
    hasServerPart('feedback') &&
      contactForm({ email: sync?.email ?? '', token: async () => sync?.accessToken() }),
    mailLine(),
  );
}

function columnTabs(): HTMLElement {
  const tabs = columnsHere.map((id) => ({ id, label: columnLabels[id] }));
  const show = (column: Column) => {
    shownColumn.value = column;
  };
  const strip = buildSegments('Help', tabs, shownColumn.value, show, 'tablist');
  strip.classList.add('help-tabs');
  return strip;
}

function renderIndex(context: PageContext): HTMLElement {
  const isPhone = isPhoneWidth();
  const columns = isPhone ? [shownColumn.value] : columnsHere;
  return makeDiv(
    'view help-page',
    buildElement('h1', { class: 'page-title' }, 'Help'),
    isPhone && columnsHere.length > 1 && columnTabs(),
    makeDiv(
      'help-columns',
      columns.map((column) => renderColumn(column, context)),
    ),
  );
}

function renderArticle({ title, text }: HelpArticle, { go }: PageContext): HTMLElement {
  return makeDiv(
    'view help-page',
    buildElement('h1', { class: 'page-title is-kept' }, title),
    buildElement('article', { class: 'help-text' }, renderHelpText(text)),
    makeButton('mini-btn', () => go('start'), '‹ Help'),
  );
}

/** The help page: a single article, or the list of all articles with the feedback form. */
export function renderHelpPage(context: PageContext): HTMLElement {
  const article = helpArticle(context.query);
  return article ? renderArticle(article, context) : renderIndex(context);
}

const [gettingStarted] = helpShelves;
registerFramePieces({
  helpNavItems: [
    { id: '', label: 'Help' },
    ...(gettingStarted ? offeredArticles(gettingStarted) : []).map(({ id, title }) => ({ id, label: title })),
  ],
  helpTitle: (id) => helpArticle(id)?.title,
});
