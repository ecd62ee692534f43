import './setting-rows.css';
import { buildSwitchSelect, type SwitchOptions } from './choices.ts';
import { buildElement } from './element.ts';
import { settingsRow } from './side-window.ts';

/** An option of a menu. */
export interface SelectChoice<Id extends string = string> {
  readonly id: Id;
  readonly label: string;
  /** An explanation, if the control doesn't have a better one. */
  readonly blurb?: string;
  readonly hint?: string;
}

/** Options of a menu below a heading. */
export interface SelectGroup<Id extends string = string> {
  readonly label: string;
  readonly choices: readonly SelectChoice<Id>[];
}

/** A menu with single options first, then groups. Empty groups are left out. */
export function selectControl<Id extends string>(
  name: string,
  value: string,
  choices: readonly SelectChoice<Id>[],
  onPick: (id: Id) => void,
  groups: readonly SelectGroup<Id>[] = [],
): HTMLSelectElement {
  const optionsOf = (listed: readonly SelectChoice[]) =>
    listed.map(({ id, label }) => buildElement('option', { value: id }, label));
  const select = buildElement(
    'select',
    { class: 'cmp-input', 'aria-label': name, 'data-keep-select': groups.length > 0 && '' },
    optionsOf(choices),
    groups.map(
      (group) =>
        group.choices.length > 0 &&
        buildElement('optgroup', { label: group.label }, optionsOf(group.choices)),
    ),
  );
  select.value = value;
  select.addEventListener('change', () => {
    const all = [choices, ...groups.map((group) => group.choices)].flat();
    const picked = all.find(({ id }) => id === select.value);
    if (picked) onPick(picked.id);
  });
  return select;
}

/** A row in settings with a menu. If options have hints, that of the selected one is the tooltip. */
export function selectRow<Id extends string>(
  label: string,
  value: string,
  choices: readonly SelectChoice<Id>[],
  onPick: (id: Id) => void,
  tip?: string,
): HTMLElement {
  const current = choices.find(({ id }) => id === value);
  const blurb = current?.hint || current?.blurb || tip;
  return settingsRow(label, selectControl(label, value, choices, onPick), { blurb });
}

/** A row in settings with an on/off switch. */
export function switchRow(options: SwitchOptions): HTMLElement {
  return settingsRow(options.label, buildSwitchSelect(options), { blurb: options.title });
}

/** A small heading in a pane of settings. */
export function configSectionHead(text: string): HTMLElement {
  return buildElement('h3', { class: 'set-head' }, text);
}

/** A short explanation in a pane of settings. */
export function configNote(text: string): HTMLElement {
  return buildElement('p', { class: 'set-note' }, text);
}

/** A field for a whole number. The value is kept between `min` and `max`, and invalid input becomes `empty`. */
export function numberField(
  name: string,
  value: number | '',
  { min, max, empty }: { min: number; max: number; empty: number },
  onChange: (value: number) => void,
): HTMLInputElement {
  return buildElement('input', {
    class: 'cmp-input set-number',
    type: 'number',
    min,
    max,
    value: String(value),
    'aria-label': name,
    onChange: ({ currentTarget }) => {
      const typed = Math.round(Number((currentTarget as HTMLInputElement).value)) || empty;
      onChange(Math.min(max, Math.max(min, typed)));
    },
  });
}

/** A field for the maximum number of items in a block. */
export function limitField(value: number, onChange: (limit: number) => void): HTMLElement {
  return settingsRow('Limit', numberField('Limit', value, { min: 1, max: 500, empty: 5 }, onChange));
}

/** A row for choosing one record of the plan, or none. */
export function recordRow(
  label: string,
  value: unknown,
  none: string,
  records: readonly SelectChoice[],
  onPick: (id: string | null) => void,
): HTMLElement {
  const current = records.find(({ id }) => id === value)?.id ?? '';
  return selectRow(label, current, [{ id: '', label: none }, ...records], (id) => onPick(id || null));
}
