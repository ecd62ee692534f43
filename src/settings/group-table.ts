import { legalGroup } from './groups/about.ts';
import { googleCalendarGroup } from './groups/connections.ts';
import { smartAddGroup, spacesGroup } from './groups/filing.ts';
import { schedulingGroup } from './groups/scheduling.ts';
import { linksGroup, sidebarPagesGroup } from './groups/sidebar.ts';
import { clockGroup, dayTimesGroup, workDaysGroup } from './groups/time.ts';
import type { SettingsGroup } from './settings-groups.ts';

/** All groups of Global Settings. A section shows its own in this order, and there is no section without any. */
export const settingsGroups: readonly SettingsGroup[] = [
  // Time
  clockGroup,
  dayTimesGroup,
  workDaysGroup,
  // Smart add
  smartAddGroup,
  // Scheduling
  schedulingGroup,
  // Spaces
  spacesGroup,
  // Sidebar
  sidebarPagesGroup,
  linksGroup,
  // Connections
  googleCalendarGroup,
  // About
  legalGroup,
];
