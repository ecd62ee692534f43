import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';

const sidebarCollapsedKey = 'orvane.sidebar.collapsed';

/** Whether the sidebar is hidden on this device. */
export function sidebarCollapsed(): boolean {
  return readStoredJson(sidebarCollapsedKey) === 1;
}

/** Hides or shows the sidebar on this device. */
export function setSidebarCollapsed(on: boolean): void {
  if (on) writeStoredJson(sidebarCollapsedKey, 1);
  else removeStoredKey(sidebarCollapsedKey);
  document.documentElement.classList.toggle('is-side-collapsed', on);
}
