import { buildCheckList } from '#foundation/ui/choices.ts';
import type { Child } from '#foundation/ui/element.ts';
import { configSectionHead, type SelectChoice, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { settingsCard } from '#settings/settings-card.ts';

/** The settings of a widget, with the plan that it shows and the function that changes the settings. */
export interface WidgetEditing<Fields> {
  readonly plan: PlanDocument;
  readonly config: Readonly<Fields>;
  /** What follows from a setting is worked out by a function, because `config` may have changed since it was drawn. */
  change(changes: Partial<Fields> | ((now: Fields) => Partial<Fields>)): void;
}

/** Converts records into choices for a menu. */
export function choicesOf(records: readonly { id: string; name: string }[]): SelectChoice[] {
  return records.map(({ id, name }) => ({ id, label: name }));
}

/** The lists that a widget can be limited to. Lists whose tasks are shown only on their own page are left out. */
export function widgetListChoices(plan: PlanDocument): SelectChoice[] {
  return choicesOf(listBoards(plan).filter(({ kind, id }) => kind === 'list' && !isListSecluded(plan, id)));
}

/** A group of settings with a heading. */
export function widgetSection(label: string, ...rows: Child[]): Child {
  return [configSectionHead(label), settingsCard(rows)];
}

export function yesNoRow(label: string, on: boolean, set: (on: boolean) => void): HTMLElement {
  return switchRow({ label, on, flip: () => set(!on) });
}

/** A menu for a single item. Its first choice stands for all items. */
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

/** A row of chips, of which any number can be selected. */
export function chipsRow(
  label: string,
  choices: readonly SelectChoice[],
  picked: readonly string[],
  set: (picked: string[]) => void,
): HTMLElement {
  return settingsRow(label, buildCheckList(label, choices, picked, set), { wide: true });
}
