import './settings-page.css';
import { SignalSet } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { type SettingsSection, shownSettingsSections } from '#shell/tables/sections.ts';
import { foldButton } from './fold-button.ts';
import { offeredGroups } from './group-table.ts';
import type { SettingsContext, SettingsGroup } from './settings-groups.ts';
import { settingsIndex } from './settings-index.ts';
import { renderPanels } from './settings-panels.ts';

/** The ids of the groups that the person has closed. After a reload, all groups are open again. */
const closedGroups = new SignalSet<string>();

/** The section in the address, or the first one if there is no such section. */
function sectionOf({ store, query }: PageContext): SettingsSection | undefined {
  const asked = query === 'do' ? 'tasks' : query || 'appearance';
  const sections = shownSettingsSections(store.data);
  return sections.find(({ id }) => id === asked) ?? sections[0];
}

function groupHead(
  { id, label, page }: SettingsGroup,
  summary: string,
  { go }: SettingsContext,
): HTMLElement {
  if (page) return foldButton(label, summary, undefined, () => go(page));
  const isOpen = !closedGroups.has(id);
  return foldButton(label, summary, isOpen, () => void closedGroups.set(id, isOpen));
}

function renderGroup(group: SettingsGroup, context: SettingsContext): HTMLElement {
  return buildElement(
    'section',
    { class: 'gs-group', 'aria-label': group.label },
    group.summary
      ? groupHead(group, group.summary(context), context)
      : buildElement('h2', { class: 'gs-unseen' }, group.label),
    !closedGroups.has(group.id) && group.body(context),
  );
}

/** The line above the title. On a phone, it leads back to the list of sections. */
function overTitle({ go }: PageContext): Child {
  if (!isPhoneWidth()) return makeSpan('gs-over', 'Global Settings');
  return makeButton('gs-over', () => go('settings'), buildIcon(iconPaths.chevron, 16), 'Global Settings');
}

/** A section of Global Settings, with all its groups. */
function renderSection(page: PageContext): HTMLElement {
  const section = sectionOf(page);
  const { store, go, sync, googleSync } = page;
  const context: SettingsContext = { store, go, sync, googleSync, pages: page.settingsPages() };
  const all = offeredGroups(store.data, section?.id);
  const panels = all.filter(({ panel }) => panel);
  const groups = all.filter(({ panel }) => !panel);
  return buildElement(
    'div',
    { class: panels.length > 0 ? 'view gs-page is-wide' : 'view gs-page' },
    overTitle(page),
    buildElement('h1', { class: 'page-title' }, section?.label),
    panels.length > 0 && renderPanels(panels, context),
    groups.map((group) => part(group.id, () => renderGroup(group, context))),
  );
}

/** Global Settings: a section, or on a phone first the list of sections. */
export function renderSettingsPage(page: PageContext): HTMLElement {
  return page.query || !isPhoneWidth() ? renderSection(page) : settingsIndex(page);
}
