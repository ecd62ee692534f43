import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths, pinIconPath, strokeOutline } from '#foundation/ui/icons.ts';
import type {
  WidgetCell,
  WidgetColor,
  WidgetEventRow,
  WidgetRow,
  WidgetTaskRow,
} from '#plan/widgets/content-types.ts';

/** The style for the colour of an item, on a light and on a dark widget. */
export function markColor({ color, colorDark }: WidgetColor): Record<string, string> {
  return { '--wg-mark': `light-dark(${color}, ${colorDark})` };
}

function taskRow(row: WidgetTaskRow, isNarrow: boolean): HTMLElement {
  const { title, meta, metaTone, ring, done, pinned } = row;
  const pin = strokeOutline(pinIconPath, 13, 0);
  pin.classList.add('wg-pin');
  return makeDiv(
    done ? 'wg-row is-done' : 'wg-row',
    makeSpan(`wg-slot wg-ring is-${ring}`, done && strokeOutline(iconPaths.check, 12, 3)),
    makeSpan('wg-title', title),
    !isNarrow && meta && makeSpan(metaTone === 'bad' ? 'wg-meta is-bad' : 'wg-meta', meta),
    pinned && !done && pin,
  );
}

function eventRow(row: WidgetEventRow): HTMLElement {
  const mark = buildElement('span', { class: row.allDay ? 'wg-bar' : 'wg-dot', style: markColor(row) });
  return makeDiv(
    'wg-row is-event',
    makeSpan('wg-slot', mark),
    makeSpan('wg-title', row.title),
    makeSpan('wg-meta', row.time),
  );
}

export function previewRow(row: WidgetRow, isNarrow: boolean): HTMLElement {
  switch (row.t) {
    case 'group':
      return makeDiv(row.tone === 'bad' ? 'wg-group is-bad' : 'wg-group', row.label);
    case 'line':
      return makeDiv('wg-line', row.text || '\u00a0');
    case 'event':
      return eventRow(row);
    case 'task':
      return taskRow(row, isNarrow);
  }
}

function dayCell({ dow, num, today, out, dots }: WidgetCell, hasInitial: boolean): HTMLElement {
  const className = ['wg-cell', today && 'is-today', out && 'is-out'].filter(Boolean).join(' ');
  const marks = dots.map((dot) => buildElement('span', { class: 'wg-dot', style: markColor(dot) }));
  return makeDiv(
    className,
    hasInitial && makeSpan('wg-initial', dow),
    makeSpan('wg-num', num),
    !today && makeSpan('wg-dots', marks),
  );
}

/** The days of a week, or the weeks of a month below each other. */
export function previewCells(cells: readonly WidgetCell[]): HTMLElement {
  return makeDiv(
    'wg-cells',
    cells.map((cell, index) => dayCell(cell, index < 7)),
  );
}

/** The head of a widget. */
export function previewHead(title: string, opensSettings: boolean, add: 'plus' | 'pencil'): Child {
  return makeDiv(
    'wg-head',
    strokeOutline(iconPaths.orvane, 18, 2.2),
    makeSpan('wg-name', title),
    opensSettings && buildIcon(iconPaths.chevron, 14),
    makeSpan('wg-add', buildIcon(iconPaths[add], 18)),
  );
}
