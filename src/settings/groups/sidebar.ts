import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { configSectionHead } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { pagesAlwaysShown } from '#plan/pages/page-catalog.ts';
import { looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { SettingsContext, SettingsGroup } from '#settings/settings-groups.ts';
import type { SettingsPage } from '#shell/page-builders.ts';
import { renderLinksSettingsCard } from '#shell/sidebar/link-settings.ts';
import { modeTable } from '#shell/tables/modes.ts';
import { modeOfPage, pagesKeptOffSidebar } from '#shell/tables/pages.ts';

const listedElsewhere: ReadonlySet<string> = new Set(['settings', 'views', 'calendar', 'planner']);

/** The pages that can be in the sidebar, grouped by mode. */
function pagesOfModes({ pages }: SettingsContext): { mode: string; pages: SettingsPage[] }[] {
  const isKept = (id: string) =>
    listedElsewhere.has(id) || pagesAlwaysShown.has(id) || pagesKeptOffSidebar.has(id);
  const offered = pages.filter(({ id }) => !isKept(id));
  return modeTable
    .map(({ id: mode, label }) => ({
      mode: label,
      pages: offered.filter(({ id }) => (modeOfPage(id) ?? 'do') === mode),
    }))
    .filter((group) => group.pages.length > 0);
}

function pageRow({ store }: SettingsContext, { id, label }: SettingsPage): HTMLElement {
  const { openOn = 'today' } = store.data.settings;
  if (id === 'today' && openOn === 'today') {
    return settingsRow(label, 'Yes (choose another "Opens on" first)');
  }
  const toggle = buildSwitchSelect({
    label: `${label} in the sidebar`,
    on: !store.isViewHidden(id),
    flip: () => store.toggleViewHidden(id),
  });
  return settingsRow(label, toggle);
}

/** The choice of pages in the sidebar. */
export const sidebarPagesGroup: SettingsGroup = {
  id: 'sidebar',
  section: 'sidebar',
  label: 'Pages in the sidebar',
  summary(context) {
    const offered = pagesOfModes(context).flatMap(({ pages }) => pages);
    return offered.some(({ id }) => context.store.isViewHidden(id)) ? 'Some hidden' : 'All shown';
  },
  body: (context) =>
    settingsCard(
      pagesOfModes(context).map(({ mode, pages }) => [
        configSectionHead(mode),
        pages.map((page) => pageRow(context, page)),
      ]),
    ),
};

/** The pinned links in the sidebar. */
export const linksGroup: SettingsGroup = {
  id: 'pins',
  section: 'sidebar',
  label: 'Links',
  summary: ({ store }) => (store.data.shortcuts.length > 0 ? 'Added' : 'None'),
  body({ store, pages }) {
    const shown = pages.filter(({ id }) => id !== 'settings' && !store.isViewHidden(id));
    return settingsCard(looseOnCard(renderLinksSettingsCard(store, shown)));
  },
};
