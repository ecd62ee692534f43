/*
 * Collects the groups of settings from their own modules into one ordered table, and picks from it
 * what a section shows. The table holds definitions, not drawn content, so looking up a section
 * doesn't draw its groups. Two things decide where a group appears: its `section` field chooses
 * the section, and its position in the table chooses the order there. The headings between the
 * entries are only for the reader, so moving a group below another heading doesn't change its
 * section. A new group has to be entered in the table before a section can offer it.
 */
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { accountGroup } from './account/account-group.ts';
import { exportGroup } from './data/data-card.ts';
import { legalGroup } from './groups/about.ts';
import { aiAppsGroup, privateItemsGroup } from './groups/ai-apps.ts';
import { appIconGroup, dayAndNightGroup, themeGroup } from './groups/appearance.ts';
import { assigneesGroup } from './groups/assignees.ts';
import { assistantGroup } from './groups/assistant.ts';
import {
  accessPanel,
  checkInTimesGroup,
  routinesPanel,
  suggestionsPanel,
  usagePanel,
} from './groups/assistant-panels.ts';
import { bellGroup } from './groups/bell.ts';
import { calendarLinksGroup } from './groups/calendar-links.ts';
import { googleCalendarGroup } from './groups/connections.ts';
import { googleTasksGroup } from './groups/google-tasks.ts';
import { mobileAppGroup } from './groups/mobile-app.ts';
import { reminderPlacesGroup, remindersGroup, soundsGroup } from './groups/notifications.ts';
import { openingPageGroup } from './groups/opening-page.ts';
import { recapsGroup } from './groups/recaps.ts';
import { schedulingGroup } from './groups/scheduling.ts';
import { linksGroup, sidebarPagesGroup } from './groups/sidebar.ts';
import { smartAddGroup, spacesGroup } from './groups/smart-add-and-spaces.ts';
import { newTasksGroup, quickFiltersGroup, taskRowsGroup } from './groups/tasks.ts';
import { templatesGroup } from './groups/templates.ts';
import { testFeaturesGroup } from './groups/test-features.ts';
import { clockGroup, dayTimesGroup, workDaysGroup } from './groups/time.ts';
import { workflowGroup } from './groups/workflow.ts';
import type { SettingsGroup } from './settings-groups.ts';
import { tabsGroup } from './tabs/tabs-group.ts';
import { widgetsGroup } from './widgets/widgets-group.ts';

/** All groups of Global Settings. Each section shows its groups in this order. */
const settingsGroups: readonly SettingsGroup[] = [
  // General
  openingPageGroup,
  exportGroup,
  // Appearance
  themeGroup,
  dayAndNightGroup,
  appIconGroup,
  // Time
  clockGroup,
  dayTimesGroup,
  workDaysGroup,
  // Notifications
  remindersGroup,
  reminderPlacesGroup,
  soundsGroup,
  bellGroup,
  // Tasks
  newTasksGroup,
  taskRowsGroup,
  quickFiltersGroup,
  workflowGroup,
  templatesGroup,
  // Smart add
  smartAddGroup,
  // Custom assignees
  assigneesGroup,
  // Scheduling
  schedulingGroup,
  recapsGroup,
  // Spaces
  spacesGroup,
  // Sidebar
  sidebarPagesGroup,
  linksGroup,
  // Tabs
  tabsGroup,
  // Connections
  accountGroup,
  googleCalendarGroup,
  googleTasksGroup,
  calendarLinksGroup,
  aiAppsGroup,
  privateItemsGroup,
  // Assistant
  assistantGroup,
  usagePanel,
  accessPanel,
  routinesPanel,
  suggestionsPanel,
  checkInTimesGroup,
  // Mobile app
  mobileAppGroup,
  // Widgets
  widgetsGroup,
  // About
  legalGroup,
  // Test features
  testFeaturesGroup,
];

/** The groups of a section that are available. */
export function offeredGroups(plan: PlanDocument, section: string | undefined): SettingsGroup[] {
  // `isOffered` is optional. Without it the call gives undefined, which is not false, so a group
  // such as `exportGroup` is offered in every plan. `privateItemsGroup` returns false while the
  // Assistant is offered, and then drops out of "connections". Filtering keeps the order of the
  // table, and a section that no group names gives an empty list.
  return settingsGroups.filter((group) => group.section === section && group.isOffered?.(plan) !== false);
}
