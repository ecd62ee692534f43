import './controls.css';
import { buildElement, makeButton, makeGroup } from './element.ts';

/** A choice between yes and no. */
export interface SwitchOptions {
  label: string;
  on: boolean;
  /** Called when the other side is chosen, to change what it stands for. */
  flip: () => void;
  onWord?: string;
  offWord?: string;
  /** Stands in place of the chosen side's word while the switch is at work. */
  busyWord?: string | null | undefined;
  disabled?: boolean;
  title?: string;
}

/** A menu of yes and no; the page shows it as two buttons. */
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

/** Buttons side by side of which one is chosen, if any; pressing that one again does nothing. */
export function buildSegments<Id extends string>(
  label: string,
  choices: readonly { readonly id: Id; readonly label: string; readonly title?: string }[],
  chosen: Id | undefined,
  pick: (id: Id) => void,
): HTMLDivElement {
  return buildElement(
    'div',
    { class: 'seg-toggle', role: 'group', 'aria-label': label },
    choices.map(({ id, label: text, title }) =>
      buildElement(
        'button',
        {
          class: id === chosen ? 'seg-b on' : 'seg-b',
          type: 'button',
          title,
          'aria-pressed': String(id === chosen),
          onClick: () => {
            if (id !== chosen) pick(id);
          },
        },
        text,
      ),
    ),
  );
}

/** A row of chips of which any number may be picked, named for what they are. */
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

/** One colour of a row of swatches. */
export interface Swatch {
  id: string;
  label: string;
  color?: string;
  cls?: string;
}

/** A row of colours of which one may be picked. */
export interface SwatchRow {
  /** What gets the colour, where there are several rows. */
  name?: string;
  options: readonly Swatch[];
  value: string | null | undefined;
  /** When given, the label of a first swatch that stands for no colour. */
  none?: string | undefined;
  /** Given the picked id, or null for no colour. */
  onPick: (id: string | null) => void;
}

/** Draws a row of colours to pick from. */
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
