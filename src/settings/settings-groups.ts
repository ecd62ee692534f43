import type { Child } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { PageContext, SettingsPage } from '#shell/page-builders.ts';

/** What the groups of Global Settings are drawn from. */
export interface SettingsContext extends Pick<PageContext, 'store' | 'go' | 'sync' | 'googleSync'> {
  /** The pages that may be opened, as the person calls them. */
  readonly pages: readonly SettingsPage[];
}

/** Settings that belong together: a heading that says what is chosen, and under it the rows that change it. */
export interface SettingsGroup {
  /** Unique among all groups. */
  readonly id: string;
  /** The section of Global Settings that it stands in. */
  readonly section: string;
  readonly label: string;
  /** What is chosen now, in a few words. Without it the group stands without a heading, and can't be folded. */
  summary?(context: SettingsContext): string;
  body(context: SettingsContext): Child;
  /**
   * The word for it where it is a panel: those of a section stand side by side, each under its name, and a phone shows
   * the one whose word was pressed.
   */
  readonly panel?: string;
  /** Whether there is such a group here; there is unless this says otherwise. */
  isOffered?(plan: PlanDocument): boolean;
  /**
   * What its rows are called, each with other words by which people look for it; the group may be among them. Rows that
   * stand for something of the plan are found by their group.
   */
  readonly rows?: Readonly<Record<string, string>>;
}

/** Changes settings of the plan. */
export function changeSettings({ store }: SettingsContext, changes: Changes<PlanSettings>): void {
  store.updateSettings(changes);
}
