import './controls.css';
import { buildElement, makeButton, makeGroup } from './element.ts';
import { bindRadioKeys, bindTabKeys } from './focus.ts';

/** A choice between yes and no. */
export interface SwitchOptions {
  label: string;
  on: boolean;
  /** Called when the other side is chosen, to change the setting. */
  flip: () => void;
  onWord?: string;
  offWord?: string;
  /** Replaces the label of the chosen side while the change is in progress. */
  busyWord?: string | null | undefined;
  disabled?: boolean;
  title?: string;
}

/** A menu with two options, on and off. `watchSelects` turns it into two buttons. */
export function buildSwitchSelect(options: SwitchOptions): HTMLSelectElement {
  const { label, on, flip, onWord = 'Yes', offWord = 'No', busyWord, disabled, title } = options;
  const select = buildElement(
    'select',
    { class: 'cmp-input switch-pick', 'aria-label': label, disabled, title },
    buildElement('option', { value: 'on' }, (on && busyWord) || onWord),
    buildElement('option', { value: 'off' }, (!on && busyWord) || offWord),
  );
  select.value = on ? 'on' : 'off';
  select.addEventListener('change', () => {
    if (!select.disabled && (select.value === 'on') !== on) flip();
  });
  return select;
}

/** What a row of buttons can be to screen readers and the arrow keys. */
const segmentKinds = {
  group: { role: undefined, state: 'aria-pressed', bindKeys: undefined },
  radiogroup: { role: 'radio', state: 'aria-checked', bindKeys: bindRadioKeys },
  tablist: { role: 'tab', state: 'aria-selected', bindKeys: bindTabKeys },
} as const;

/** A row of buttons of which at most one is selected. Pressing the selected one does nothing. */
export function buildSegments<Id extends string>(
  label: string,
  choices: readonly { readonly id: Id; readonly label: string; readonly title?: string }[],
  chosen: Id | undefined,
  pick: (id: Id) => void,
  kind: keyof typeof segmentKinds = 'group',
): HTMLDivElement {
  const { role, state, bindKeys } = segmentKinds[kind];
  const row = buildElement(
    'div',
    { class: 'seg-toggle', role: kind, 'aria-label': label },
    choices.map(({ id, label: text, title }) =>
      buildElement(
        'button',
        {
          class: id === chosen ? 'seg-b on' : 'seg-b',
          type: 'button',
          title,
          role,
          [state]: String(id === chosen),
          onClick: () => {
            if (id !== chosen) pick(id);
          },
        },
        text,
      ),
    ),
  );
  bindKeys?.(row);
  return row;
}

/** A row of chips of which any number can be selected. `name` is read out by screen readers. */
export function buildCheckList(
  name: string,
  choices: readonly { id: string; label: string }[],
  picked: readonly string[],
  onChange: (picked: string[]) => void,
): HTMLDivElement {
  const on = new Set(picked);
  const chips = choices.map(({ id, label }) => {
    const chip = makeButton(
      'mini-btn check-item',
      () => {
        if (!on.delete(id)) on.add(id);
        show();
        onChange(choices.map((choice) => choice.id).filter((each) => on.has(each)));
      },
      label,
    );
    const show = () => {
      chip.classList.toggle('on', on.has(id));
      chip.setAttribute('aria-pressed', String(on.has(id)));
    };
    show();
    return chip;
  });
  return makeGroup('check-list', name, chips);
}

/** A colour in a row of colours. */
export interface Swatch {
  id: string;
  label: string;
  color?: string;
  cls?: string;
}

/** A row of colours for choosing one. */
export interface SwatchRow {
  /** What the colour is for. Needed if there are several rows. */
  name?: string;
  options: readonly Swatch[];
  value: string | null | undefined;
  /** If given, the row starts with an option for no colour, with this label. */
  none?: string | undefined;
  /** Called with the chosen id, or null for no colour. */
  onPick: (id: string | null) => void;
}

/** A row of colours for choosing one. */
export function swatchRow({ name = 'Color', options, value, none, onPick }: SwatchRow): HTMLDivElement {
  const picked = value ?? null;
  const swatch = (id: string | null, label: string, className: string, color?: string) =>
    buildElement('button', {
      class: ['cswatch', className, id === picked && 'on'].filter(Boolean).join(' '),
      type: 'button',
      style: { '--sw': color },
      title: label,
      'aria-label': label,
      'aria-pressed': String(id === picked),
      onClick: () => onPick(id),
    });
  return makeGroup(
    'cswatch-row',
    name,
    none !== undefined && swatch(null, none, 'is-none'),
    options.map(({ id, label, color, cls }) => swatch(id, label, cls ?? '', color)),
  );
}
