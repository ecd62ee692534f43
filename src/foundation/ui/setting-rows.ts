import './setting-rows.css';
import { buildSwitchSelect, type SwitchOptions } from './choices.ts';
import { buildElement } from './element.ts';
import { settingsRow } from './side-window.ts';

/** One choice of a menu. */
export interface SelectChoice<Id extends string = string> {
  readonly id: Id;
  readonly label: string;
  /** Explains the choice where the control has no better words. */
  readonly blurb?: string;
  readonly hint?: string;
}

/** Choices of a menu that stand under a heading. */
export interface SelectGroup<Id extends string = string> {
  readonly label: string;
  readonly choices: readonly SelectChoice<Id>[];
}

/** A menu of choices, and under them of groups; one without choices is left out. */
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

/** A row of settings with a menu. Its tip explains the present choice, where the choices have hints. */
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

/** A row of settings that is switched on or off. */
export function switchRow(options: SwitchOptions): HTMLElement {
  return settingsRow(options.label, buildSwitchSelect(options), { blurb: options.title });
}

/** A small heading within a pane of settings. */
export function configSectionHead(text: string): HTMLElement {
  return buildElement('h3', { class: 'set-head' }, text);
}

/** A few words within a pane of settings. */
export function configNote(text: string): HTMLElement {
  return buildElement('p', { class: 'set-note' }, text);
}

/** A field for a whole number; what is typed is kept between its ends, and `empty` stands for what is no number. */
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

/** How many things a block shows at most. */
export function limitField(value: number, onChange: (limit: number) => void): HTMLElement {
  return settingsRow('Limit', numberField('Limit', value, { min: 1, max: 500, empty: 5 }, onChange));
}

/** A row in which one of the plan's records is picked, or none. */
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
