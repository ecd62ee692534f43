import { makeButton } from '#foundation/ui/element.ts';
import { configSectionHead, selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { NavTab } from '#plan/document/settings-types.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { experimentalOn, isViewAllowed, tagsOn } from '#plan/settings/test-features.ts';
import { looseOnCard, settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { hasScreen } from '#shell/page-builders.ts';
import { coachPanelOf } from '#shell/phone/phone-tabs.ts';
import { modeOfPage, pageTable } from '#shell/tables/pages.ts';
import { sidebarSectionLabels, sidebarSectionOrder } from '#shell/tables/sections.ts';
import {
  isModeTab,
  phoneBarSlotCount,
  railItemLabels,
  resolveTabOrder,
  splitPhoneTabs,
  type TabDevice,
} from '#shell/tables/tabs.ts';
import { type OrderedRow, orderRows, stepPast } from './order-rows.ts';

function sidebarCard(context: SettingsContext): HTMLElement {
  const orderNow = () => sidebarSectionOrder(context.store.data.settings);
  const order = orderNow();
  const change = (sections: NavTab[] | undefined) => {
    if (sections) changeSettings(context, { sidebarSections: sections });
  };
  const listed = order.filter(
    ({ id }) =>
      (id !== 'tags' || tagsOn(context.store.data)) && (id !== 'shared' || framePieces.sharing !== undefined),
  );
  const rows = listed.map(({ id, hidden }): OrderedRow => {
    const flip = () => change(order.map((each) => (each.id === id ? { id, hidden: !hidden } : each)));
    const canHide = id === 'links' || id === 'tags';
    return { id, label: sidebarSectionLabels[id], hidden, flip: canHide ? flip : undefined };
  });
  return settingsCard(orderRows(rows, (id, step) => change(stepPast(orderNow(), id, step, listed))));
}

function pillarsCard(context: SettingsContext): HTMLElement | undefined {
  const { store } = context;
  const pillarsNow = () => sortedPillars(store.data).filter(({ system }) => system !== 'unassigned');
  const pillars = pillarsNow();
  if (pillars.length === 0 || !hasScreen('pillars')) return undefined;
  const { sidebarHiddenPillars = [] } = store.data.settings;
  const rows = pillars.map(({ id, name }): OrderedRow => {
    const hidden = sidebarHiddenPillars.includes(id);
    const others = sidebarHiddenPillars.filter((other) => other !== id);
    const flip = () => changeSettings(context, { sidebarHiddenPillars: hidden ? others : [...others, id] });
    return { id, label: name, hidden, flip };
  });
  const move = (id: string, step: 1 | -1) => {
    const ids = pillarsNow().map((pillar) => pillar.id);
    const at = ids.indexOf(id);
    store.reorderPillar(ids, id, step > 0 ? at + 2 : at - 1);
  };
  return settingsCard(orderRows(rows, move));
}

/** Whether the page of a tab exists. */
function isTabThere({ store, sync }: SettingsContext, id: string): boolean {
  if (isModeTab(id)) {
    const hasPage = pageTable.some((page) => modeOfPage(page.id) === id && hasScreen(page.id));
    return hasPage && isViewAllowed(id, experimentalOn(store.data));
  }
  if (id === 'sync' || id === 'alerts') return sync !== undefined;
  const page = { trash: 'trash', help: 'start' }[id];
  return page === undefined || hasScreen(page);
}

function tabsCard(context: SettingsContext, device: TabDevice): HTMLElement {
  const { settings } = context.store.data;
  const key = device === 'phone' ? 'tabsPhone' : 'tabsDesktop';
  const orderNow = () => resolveTabOrder(context.store.data.settings, device);
  const order = orderNow();
  const change = (tabs: NavTab[] | undefined) => {
    if (tabs) changeSettings(context, { [key]: tabs });
  };
  const there = order.filter(({ id }) => isTabThere(context, id));
  const isInMenus = (id: string) =>
    isTabThere(context, id) || (id === 'coach' && coachPanelOf(context) !== undefined);
  const { bar } = splitPhoneTabs(order, isInMenus, phoneBarSlotCount(settings.addButton));
  const placeOf = ({ id, hidden }: NavTab) => (hidden ? '' : bar.includes(id) ? 'Bar' : 'More');
  const rows = there.map((tab): OrderedRow => {
    const { id, hidden } = tab;
    const flipped: NavTab = hidden ? { id } : { id, hidden: true };
    const flip = () => change(order.map((each) => (each.id === id ? flipped : each)));
    return {
      ...{ id, hidden, label: railItemLabels[id] ?? id },
      place: device === 'phone' ? placeOf(tab) : '',
      flip: id === 'settings' ? undefined : flip,
    };
  });
  const reset = () => changeSettings(context, { [key]: undefined });
  const card = settingsCard(
    orderRows(rows, (id, step) => change(stepPast(orderNow(), id, step, there))),
    looseOnCard(makeButton('mini-btn', reset, 'Reset to default')),
  );
  card.role = 'group';
  card.ariaLabel = device === 'phone' ? 'Phone' : 'Desktop';
  return card;
}

const addButtonPlaces = [
  { id: 'center', label: 'Middle of the bar' },
  { id: 'corner', label: 'Bottom-right corner' },
] as const;

/** The order and visibility of the parts of the sidebar, the rail, and the tab bar of a phone. */
export const tabsGroup: SettingsGroup = {
  id: 'tabs',
  section: 'tabs',
  label: 'Tabs',
  summary: ({ store }) =>
    store.data.settings.addButton === 'corner' ? '+ in the corner' : '+ in the middle',
  body(context) {
    const place = context.store.data.settings.addButton === 'corner' ? 'corner' : 'center';
    const pillars = pillarsCard(context);
    return [
      configSectionHead('Sidebar'),
      sidebarCard(context),
      pillars && [configSectionHead('Sidebar pillars'), pillars],
      configSectionHead('Desktop'),
      tabsCard(context, 'desktop'),
      configSectionHead('Phone'),
      settingsCard(
        settingsRow(
          'The + button',
          selectControl('Where + sits', place, addButtonPlaces, (addButton) =>
            changeSettings(context, { addButton }),
          ),
        ),
      ),
      tabsCard(context, 'phone'),
    ];
  },
};
