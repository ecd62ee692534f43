import { boardPieces } from '#boards/board-pieces.ts';
import { datesOfPage, type PageSubject } from '#boards/header/page-subject.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { type SidePane, settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { pageTools } from '#pages/page-state.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { titleDateKey } from '#plan/navigation/title-date.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import { type HeaderBarOptions, hasScreen } from '#shell/page-builders.ts';
import { renderPlaceListsPick, renderPlaceNotebooksPick } from '#tasks/pickers/lists-on-pages-picker.ts';
import { filterButton } from './layout-actions.ts';
import { makeCopyRow, recordNameField, titleDateRow, viewDatesRow } from './settings-fields.ts';

/** What the settings of a page are drawn from. */
export interface PageSettings extends HeaderBarOptions {
  readonly subject: PageSubject;
  /** Closes the settings. */
  readonly leave: () => void;
  /** The button that starts arranging the page, if that is possible. */
  readonly arrangeButton: HTMLElement | undefined;
  /** The buttons that filter the page and restore its default layout, if it has a layout. */
  readonly layoutActions: HTMLElement | undefined;
}

const wide = { wide: true };

// Pages that show a range of dates. The content of the others doesn't depend on the day.
const datedPages: ReadonlySet<string> = new Set(['today', 'week']);
const pagesOfLists: ReadonlySet<string> = new Set([...datedPages, 'tasks']);
const pagesOfNotebooks: ReadonlySet<string> = new Set([...datedPages, 'notes']);

/**
 * The button that opens the settings of the first feed on All notes, where the person can group, sort and filter the
 * notes.
 */
function notesRow({ store, leave }: PageSettings): HTMLElement {
  const open = () => {
    const layout = store.activeLayout('notes') ?? store.editableDefault('notes');
    const feed = layoutColumns(layout)
      .flatMap(({ blocks }) => blocks)
      .find(({ kind }) => kind === 'feed');
    leave();
    if (feed) pageTools.openBlockSettings(store, layout, feed.id, undefined);
  };
  return settingsRow('Notes', makeButton('mini-btn', open, 'Layout, grouping and filters'), {
    blurb: 'How All notes groups, sorts and filters its notes.',
  });
}

/** The pane that removes Today or The week from the sidebar. */
function hidePagePane({ store, target, go }: PageSettings): SidePane {
  const openOn = store.data.settings.openOn ?? 'today';
  const label = 'Delete this view';
  const hide = () => {
    if (!store.isViewHidden(target)) store.toggleViewHidden(target);
    // The start page may be the one that was just hidden.
    const [page = ''] = openOn.split(':', 1);
    if (page === target) go('today');
    else go(page, openOn.slice(page.length + 1));
  };
  const row =
    target === 'today' && openOn === 'today'
      ? settingsRow(label, 'Opens on Today', {
          blurb: 'Orvane opens on Today. Choose another page under Settings › General › Opens on first.',
        })
      : settingsRow(
          label,
          confirmButton({
            label: 'Delete view',
            confirm: label,
            title: 'Settings › Sidebar brings it back.',
            onConfirm: hide,
            key: `hide-page:${target}`,
          }),
          {
            blurb:
              'Takes it out of the sidebar. Settings › Sidebar brings it back. Your tasks, notes and habits are not touched.',
          },
        );
  return { id: 'delete', label: 'Delete', body: [row], danger: true };
}

/** The settings of a built-in page. */
export function builtInPagePanes(settings: PageSettings): SidePane[] {
  const { store, target, subject, arrangeButton, layoutActions } = settings;
  const isDated = datedPages.has(target);
  const rename = (name: string) => store.setViewName(target, name);
  const general: SidePane = {
    id: 'general',
    label: 'General',
    body: [
      settingsRow('Name', recordNameField(subject.name, rename)),
      isDated &&
        viewDatesRow(datesOfPage(settings, subject), (picked) =>
          store.updateSettings({ viewDates: { ...store.data.settings.viewDates, [target]: picked } }),
        ),
      titleDateRow(store, titleDateKey(target)),
      pagesOfLists.has(target) && settingsRow('Lists', renderPlaceListsPick(store, target), wide),
      pagesOfNotebooks.has(target) && settingsRow('Notebooks', renderPlaceNotebooksPick(store, target), wide),
      arrangeButton &&
        settingsRow('Arrange', arrangeButton, { blurb: 'Move, add and remove blocks on this page.' }),
      layoutActions &&
        settingsRow('Filter', layoutActions, {
          blurb: 'Narrow this page with a filter, or put the built-in page back.',
        }),
      target === 'notes' && notesRow(settings),
      isDated && makeCopyRow(settings),
    ],
  };
  // A hidden page can only be brought back in Global Settings, so there must be such a screen.
  return isDated && hasScreen('settings') ? [general, hidePagePane(settings)] : [general];
}

/** The settings of one of the person's own views. */
export function ownViewPanes(settings: PageSettings, view: Dashboard): SidePane[] {
  const { store, go, leave, arrangeButton } = settings;
  const { id, name } = view;
  const place = `view:${id}`;
  const change = (changes: Parameters<typeof store.updateDashboard>[1]) => store.updateDashboard(id, changes);
  const remove = () => {
    store.deleteDashboard(id);
    go('today');
    undoToast(store, 'Deleted');
  };
  return [
    {
      id: 'general',
      label: 'General',
      body: [
        settingsRow(
          'Name',
          recordNameField(name, (typed) => change({ name: typed })),
        ),
        viewDatesRow(datesOfPage(settings, settings.subject), (picked) =>
          change({ dates: picked || undefined }),
        ),
        titleDateRow(store, titleDateKey('views', id)),
        settingsRow('Lists', renderPlaceListsPick(store, place), wide),
        settingsRow('Notebooks', renderPlaceNotebooksPick(store, place), wide),
        arrangeButton &&
          settingsRow('Arrange', arrangeButton, { blurb: 'Move, add and remove blocks on this view.' }),
        settingsRow(
          'Filter',
          filterButton(view, 'Narrow everything on this view.', () => id, leave),
          {
            blurb: 'Narrow everything on this view.',
          },
        ),
        makeCopyRow(settings),
      ],
    },
    {
      id: 'sharing',
      label: 'Sharing',
      body: [boardPieces.shareSettingsPane?.(store, { kind: 'view', id, name })],
    },
    {
      id: 'delete',
      label: 'Delete',
      danger: true,
      body: [
        settingsRow(
          'Delete this view',
          confirmButton({
            label: 'Delete view',
            confirm: 'Delete this view',
            title: 'Delete this view',
            onConfirm: remove,
            key: `delete-view:${id}`,
          }),
          { blurb: 'Your tasks, notes and habits are not touched.' },
        ),
      ],
    },
  ];
}
