import './preview-grid.css';
import { clockTextOfHours, isClock12h } from '#foundation/dates.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import type { WidgetGrid, WidgetGridColumn, WidgetGridItem } from '#plan/widgets/content-types.ts';
import { layoutGrid, type PreviewBox } from './grid-layout.ts';
import { markColor } from './preview-rows.ts';

const styleOf = ({ left, top, width, height }: PreviewBox) => ({
  left: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
});

function gridItem(item: WidgetGridItem, box: PreviewBox): HTMLElement {
  const className = ['wg-block', item.task && 'is-task', item.done && 'is-done'].filter(Boolean).join(' ');
  return buildElement(
    'span',
    { class: className, style: { ...styleOf(box), ...markColor(item) } },
    makeSpan('', item.title),
  );
}

function columnOf({ today, dow, num }: WidgetGridColumn, box: PreviewBox): HTMLElement {
  return buildElement(
    'span',
    { class: today ? 'wg-column is-today' : 'wg-column', style: styleOf(box) },
    makeSpan('wg-initial', dow),
    makeSpan('wg-num', num),
  );
}

/** Draws a grid of hours with the given width and height in pixels. `now` is in minutes after midnight. */
export function previewGrid(grid: WidgetGrid, width: number, room: number, now: number): HTMLElement {
  const layout = layoutGrid(grid, width, room, now);
  const isWeek = grid.cols.length > 1;
  // With seven columns, there is only space for the number.
  const shortHour = (hour: number) => String(isClock12h() ? hour % 12 || 12 : hour);
  const hourText = isWeek ? shortHour : clockTextOfHours;
  return buildElement(
    'div',
    { class: isWeek ? 'wg-grid is-week' : 'wg-grid', style: { height: `${layout.height}px` } },
    isWeek && layout.columns.map(({ column, box }) => columnOf(column, box)),
    layout.hours.map(({ hour, top }, index) =>
      buildElement(
        'span',
        { class: 'wg-hour', style: { top: `${top}px` } },
        index < layout.hours.length - 1 && makeSpan('wg-hour-name', hourText(hour)),
      ),
    ),
    layout.allDay.map(({ item, more, box }) =>
      more > 0
        ? buildElement('span', { class: 'wg-block is-more', style: styleOf(box) }, `+${more}`)
        : gridItem(item, box),
    ),
    layout.blocks.map(({ block, box }) => gridItem(block, box)),
    layout.now && buildElement('span', { class: 'wg-now', style: styleOf(layout.now) }),
  );
}
