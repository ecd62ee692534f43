import { selectRow } from '#foundation/ui/setting-rows.ts';
import { boardRecord, boardTitleOf } from '#plan/lists/board-reads.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import type { ModeId } from '#shell/tables/modes.ts';
import { modeOfPage } from '#shell/tables/pages.ts';

interface OpeningPage {
  /** The stored value: the id of a page, followed by a colon and its query if it shows a single record. */
  readonly id: string;
  readonly label: string;
}

interface OpeningTab {
  readonly id: string;
  readonly label: string;
  readonly pages: readonly OpeningPage[];
}

const usualPage = 'today';

const openingId = ({ store }: SettingsContext): string => store.data.settings.openOn ?? usualPage;

/** The lists and goals in the sidebar. The chosen one is included, even if it is no longer in the sidebar. */
function openingBoards(context: SettingsContext): OpeningPage[] {
  const { store } = context;
  const pageOf = (id: string, name: string) => ({ id, label: `List · ${name}` });
  const boards = store.boards().map(({ route, id, name }) => pageOf(`${route}:${id}`, name));
  const chosen = openingId(context);
  const [kind, id = ''] = chosen.split(/:(.*)/);
  const isGone = (kind !== 'goal' && kind !== 'list') || !boardRecord(store.data, { kind, id });
  if (isGone || boards.some((board) => board.id === chosen)) return boards;
  return [...boards, pageOf(chosen, boardTitleOf(store.data, id))];
}

/** The pages with which the application can open, by tab. Tabs without pages are left out. */
function openingTabs(context: SettingsContext): OpeningTab[] {
  const { store, pages } = context;
  const chosen = openingId(context);
  const isOffered = (id: string) => id === usualPage || id === chosen || !store.isViewHidden(id);
  const pagesOf = (mode: ModeId): OpeningPage[] =>
    pages.filter(({ id }) => modeOfPage(id) === mode && id !== 'views' && isOffered(id));
  const views = dashboardsFor(store.data, ownViewKey);
  const tabs: OpeningTab[] = [
    { id: 'orvane', label: 'Orvane', pages: pagesOf('orvane') },
    {
      id: 'do',
      label: 'Do',
      pages: [
        ...pagesOf('do'),
        ...views.map(({ id, name }) => ({ id: `views:${id}`, label: `View · ${name}` })),
      ],
    },
    {
      id: 'do-lists',
      label: 'Lists',
      pages: openingBoards(context),
    },
    { id: 'notes', label: 'Notes', pages: pagesOf('notes') },
    { id: 'calendar', label: 'Calendar', pages: pagesOf('calendar') },
  ];
  if (chosen.startsWith('start')) {
    const [, ...articles] = framePieces.helpNavItems ?? [];
    const help = articles.map(({ id, label }) => ({ id: `start:${id}`, label }));
    tabs.unshift({ id: 'start', label: 'Help', pages: [{ id: 'start', label: 'Help' }, ...help] });
  }
  return tabs.filter((tab) => tab.pages.length > 0);
}

/** The chosen tab and page. If the page no longer exists, this is Today. */
function chosenPage(context: SettingsContext, tabs: readonly OpeningTab[]) {
  const chosen = openingId(context);
  for (const tab of tabs) {
    const page = tab.pages.find(({ id }) => id === chosen);
    if (page) return { tab, page };
  }
  const tab = tabs.find(({ id }) => id === 'do');
  return { tab, page: tab?.pages.find(({ id }) => id === usualPage) };
}

function choosePage(context: SettingsContext, page: string): void {
  const { store } = context;
  if (page === usualPage && store.isViewHidden(page)) store.toggleViewHidden(page);
  changeSettings(context, { openOn: page === usualPage ? undefined : page });
}

/** The page that the application shows when it opens. */
export const openingPageGroup: SettingsGroup = {
  id: 'open',
  section: 'general',
  label: 'Opens on',
  summary(context) {
    const { tab, page } = chosenPage(context, openingTabs(context));
    return `${tab?.label ?? 'Do'} › ${page?.label ?? 'Today'}`;
  },
  body(context) {
    const tabs = openingTabs(context);
    const { tab, page } = chosenPage(context, tabs);
    const chooseTab = (id: string) => {
      const [first] = tabs.find((each) => each.id === id)?.pages ?? [];
      choosePage(context, id === 'do' ? usualPage : (first?.id ?? usualPage));
    };
    return settingsCard(
      selectRow('Tab', tab?.id ?? '', tabs, chooseTab),
      selectRow('Page or list', page?.id ?? '', tab?.pages ?? [], (id) => choosePage(context, id)),
    );
  },
};
