import './widget-preview.css';
import { minutesNow, todayKey } from '#foundation/dates.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isDayTime } from '#plan/settings/themes.ts';
import type {
  ActionsWidgetContent,
  WidgetContent,
  WidgetDay,
  WidgetGrid,
  WidgetRow,
} from '#plan/widgets/content-types.ts';
import { widgetKindNames } from '#plan/widgets/widget-config.ts';
import { type WidgetLook, type WidgetPalette, widgetPalettes } from '#plan/widgets/widget-themes.ts';
import { widgetIconPaths } from '#settings/widgets/widget-icons.ts';
import { fittingRows } from './fitting-rows.ts';
import { previewGrid } from './preview-grid.ts';
import { previewCells, previewHead, previewRow } from './preview-rows.ts';

/** The size of a widget on the home screen in pixels, or 0 if it is unknown. */
export interface WidgetSize {
  readonly w: number;
  readonly h: number;
}

type DaysWidgetContent = Exclude<WidgetContent, ActionsWidgetContent>;

const narrowBelow = 220;
const headHeight = 48;
const tallestBar = 110;

/** The current colours of a widget. */
function paletteNow({ theme, night, dayFrom = 0, nightFrom = 0 }: WidgetLook): WidgetPalette {
  const now = new Date();
  const isNight = night && !isDayTime(now.getHours() * 60 + now.getMinutes(), dayFrom, nightFrom);
  const id = isNight ? night : theme;
  if (id !== 'match') return widgetPalettes[id];
  return widgetPalettes[matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'];
}

function sizeOf(kind: WidgetContent['kind'], { w, h }: WidgetSize): { width: number; height: number } {
  if (kind !== 'actions') return { width: w || 340, height: h || 300 };
  return { width: w || 372, height: Math.min(tallestBar, h || 92) };
}

function buttonBar({ layout, labels, actions }: ActionsWidgetContent, width: number): HTMLElement {
  const isLine = layout === 'line';
  const hasLabels = labels && !isLine;
  const count = Math.floor((width - (isLine ? 166 : 16)) / (hasLabels ? 64 : 58));
  const buttons = isLine ? actions.filter(({ url }) => url !== 'new:task') : actions;
  return makeDiv(
    'wg-buttons',
    isLine && makeSpan('wg-task-line', buildIcon(iconPaths.plus, 18), 'Add a task'),
    buttons
      .slice(0, Math.max(isLine ? 0 : 1, count))
      .map(({ icon, label }) =>
        makeSpan(
          'wg-tile',
          makeSpan('wg-tile-icon', buildIcon(widgetIconPaths[icon], 22)),
          hasLabels && makeSpan('wg-tile-name one-line', label),
        ),
      ),
  );
}

/** A grid of hours, with the rows of the day above or below it. */
function gridWithRows(
  content: DaysWidgetContent,
  day: WidgetDay,
  grid: WidgetGrid,
  width: number,
  room: number,
): Child {
  const place = 'taskPlace' in content ? content.taskPlace : 'mix';
  const hasRows = place !== 'mix' && day.rows.length > 0;
  const { rows, more, height } = hasRows ? fittingRows(day.rows, room) : { rows: [], more: 0, height: 0 };
  const list =
    hasRows &&
    makeDiv(
      'wg-rows is-fixed',
      rows.map((row) => previewRow(row, false)),
      more > 0 && makeDiv('wg-more', `+${more} more`),
    );
  const hours = previewGrid(grid, width - 16, room - height - 10, minutesNow());
  return place === 'bottom' ? [hours, list] : [list, hours];
}

function rowList(rows: readonly WidgetRow[], isNarrow: boolean, empty: string): HTMLElement {
  if (rows.length === 0) return makeDiv('wg-empty', empty);
  return makeDiv(
    'wg-rows',
    rows.map((row) => previewRow(row, isNarrow)),
  );
}

function dayOn(content: DaysWidgetContent, width: number, height: number): Child {
  const day = content.days[todayKey()] ?? Object.values(content.days)[0];
  if (!day) return null;
  const { kind, header, titleUrl } = content;
  const isNarrow = width < narrowBelow;
  const title =
    (isNarrow && day.headShort) || day.head || ('title' in content && content.title) || widgetKindNames[kind];
  const { rows, compact = [], grid, strip, month } = day;
  const isSmall = isNarrow || height < 200;
  return [
    header && previewHead(title, titleUrl.startsWith('widget:'), kind === 'note' ? 'pencil' : 'plus'),
    grid && !isSmall
      ? gridWithRows(content, day, grid, width, header ? height - headHeight : height)
      : [
          strip && !isNarrow && height >= 170 && previewCells(strip),
          month && !isNarrow && height >= 250 && previewCells(month),
          rowList(
            grid ? compact : rows,
            isNarrow,
            kind === 'note' && !content.note ? 'No note' : 'Nothing here',
          ),
        ],
  ];
}

const textSizes = { small: 13.5, medium: 14.5, large: 16 } as const;

/** Draws a widget as the phone currently shows it. */
export function renderWidgetPreview(content: WidgetContent, size: WidgetSize): HTMLElement {
  const { dark, ...colors } = paletteNow(content);
  const { width, height } = sizeOf(content.kind, size);
  const isNarrow = width < narrowBelow;
  return buildElement(
    'div',
    {
      class: isNarrow ? 'wg-widget is-narrow' : 'wg-widget',
      role: 'img',
      'aria-label': `Preview of ${widgetKindNames[content.kind]}`,
      style: {
        ...Object.fromEntries(Object.entries(colors).map(([name, color]) => [`--wg-${name}`, color])),
        '--wg-opacity': `${content.opacity}%`,
        colorScheme: dark ? 'dark' : 'light',
        fontSize: `${textSizes[content.textSize]}px`,
        width: `${width}px`,
        height: `${height}px`,
      },
    },
    content.kind === 'actions' ? buttonBar(content, width) : dayOn(content, width, height),
  );
}
