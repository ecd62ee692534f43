import { buildCheckList } from '#foundation/ui/choices.ts';
import type { Child } from '#foundation/ui/element.ts';
import { configSectionHead, type SelectChoice, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { isListSecluded } from '#plan/lists/placement.ts';
import { settingsCard } from '#settings/settings-card.ts';

/** The settings of a widget that is set up, the plan that it shows, and what changes the settings. */
export interface WidgetEditing<Fields> {
  readonly plan: PlanDocument;
  readonly config: Readonly<Fields>;
  change(changes: Partial<Fields>): void;
}

/** Records of the plan to choose from. */
export function choicesOf(records: readonly { id: string; name: string }[]): SelectChoice[] {
  return records.map(({ id, name }) => ({ id, label: name }));
}

/** The lists to which tasks can be held; one that is shown on its own page only has none here. */
export function widgetListChoices(plan: PlanDocument): SelectChoice[] {
  return choicesOf(listBoards(plan).filter(({ kind, id }) => kind === 'list' && !isListSecluded(plan, id)));
}

/** Settings that belong together under a heading. */
export function widgetSection(label: string, ...rows: Child[]): Child {
  return [configSectionHead(label), settingsCard(rows)];
}

/** A row with a choice between yes and no. */
export function yesNoRow(label: string, on: boolean, set: (on: boolean) => void): HTMLElement {
  return switchRow({ label, on, flip: () => set(!on) });
}

/** A row that picks one thing or, with its first choice, holds to none. */
export function oneOrAnyRow(
  label: string,
  any: string,
  choices: readonly SelectChoice[],
  picked: readonly string[],
  set: (picked: string[]) => void,
): HTMLElement {
  const all = [{ id: '', label: any }, ...choices];
  return selectRow(label, picked[0] ?? '', all, (id) => set(id ? [id] : []));
}

/** A row of chips of which any number may be pressed. */
export function chipsRow(
  label: string,
  choices: readonly SelectChoice[],
  picked: readonly string[],
  set: (picked: string[]) => void,
): HTMLElement {
  return settingsRow(label, buildCheckList(label, choices, picked, set), { wide: true });
}
