import type { Child } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { PageContext, SettingsPage } from '#shell/page-builders.ts';

/** What the groups of Global Settings need to draw themselves. */
export interface SettingsContext extends Pick<PageContext, 'store' | 'go' | 'sync' | 'googleSync'> {
  /** The pages that the person can open, with their names. */
  readonly pages: readonly SettingsPage[];
}

/** A group of settings. Its heading shows a summary, and opens and closes the rows. */
export interface SettingsGroup {
  /** Unique among all groups. */
  readonly id: string;
  /** The id of the section with this group. */
  readonly section: string;
  readonly label: string;
  /** A short text about the current choices. Without it, the group has no heading and can't be closed. */
  summary?(context: SettingsContext): string;
  body(context: SettingsContext): Child;
  /** The page that the heading opens. The group can then not be closed. */
  readonly page?: string;
  /**
   * The short name of a group that is a panel. The panels of a section are side by side. A phone shows one at a time,
   * with these names as tabs.
   */
  readonly panel?: string;
  /** Whether the group is available. By default, it is. */
  isOffered?(plan: PlanDocument): boolean;
}

export function changeSettings({ store }: SettingsContext, changes: Changes<PlanSettings>): void {
  store.updateSettings(changes);
}
