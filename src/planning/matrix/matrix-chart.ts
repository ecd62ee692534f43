import './matrix-chart.css';
import { groupBy } from '#foundation/grouping.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { moveFocusInRows } from '#foundation/ui/focus.ts';
import type { MatrixDot } from '#plan/planning/priority-matrix.ts';
import { openThingsMenu } from '#planning/things-menu.ts';

/** A chart of dots in squares. */
export interface MatrixChart {
  readonly columns: readonly string[];
  /** The lowest row first. */
  readonly rows: readonly string[];
  /** The label of the vertical axis. */
  readonly axis: string;
  readonly dots: readonly MatrixDot[];
  /** The index of the row whose dots are drawn as rings. */
  readonly ringRow?: number;
  readonly open: (id: string) => void;
  /** Whether the squares are buttons instead of their dots, which are too small for fingers. */
  readonly isForFingers: boolean;
}

// The number of dots side by side in a square. The number of rows depends on its height.
const dotsAcross = 3;
const dotStep = 26;
const chartHeight = 322;
const largestRadius = 12;

interface Square {
  readonly name: string;
  /** The largest dots first. */
  readonly dots: readonly MatrixDot[];
  readonly room: number;
}

function renderDot({ id, says, row, size, hue }: MatrixDot, chart: MatrixChart): HTMLElement {
  const isRing = row === chart.ringRow;
  const name = isRing ? 'pm-dot is-ring' : 'pm-dot';
  const style = {
    '--size': `${2 * Math.min(largestRadius, size)}px`,
    '--dot': hue === undefined ? undefined : hueColor(hue),
  };
  if (chart.isForFingers) return buildElement('span', { class: name, style });
  const dataset = { record: `dot:${id}` };
  return buildElement('button', {
    ...{ class: name, style, dataset },
    type: 'button',
    title: says,
    'aria-label': says,
    onClick: () => chart.open(id),
  });
}

function renderSquare(square: Square, isHot: boolean, chart: MatrixChart): HTMLElement {
  const { name, dots, room } = square;
  const className = isHot ? 'pm-square is-hot' : 'pm-square';
  const shown = dots.slice(0, room).map((dot) => renderDot(dot, chart));
  const more = dots.length > room && `+${dots.length - room}`;
  if (chart.isForFingers) {
    const button = makeButton(
      className,
      () => openThingsMenu(button, name, dots, chart.open),
      shown,
      more && makeSpan('pm-more', more),
    );
    button.ariaLabel = `${name}: ${dots.length}${more ? `, ${more} beside those drawn` : ''}`;
    button.disabled = dots.length === 0;
    return button;
  }
  const element = buildElement('div', { class: className, role: 'group', 'aria-label': name }, shown);
  if (more) {
    const button = makeButton('pm-more', () => openThingsMenu(button, name, dots, chart.open), more);
    button.ariaLabel = `${more} in ${name}`;
    element.append(button);
  }
  return element;
}

/** Draws a chart of squares with dots. Near and important items are at the upper right. */
export function matrixChart(chart: MatrixChart): HTMLElement {
  const { columns, rows, axis, dots } = chart;
  const down = Math.max(1, Math.floor((chartHeight / rows.length - 12) / dotStep));
  const bySquare = groupBy(dots, ({ column, row }) => `${column} ${row}`);
  const lines = rows
    .map((label, row) => {
      const squares = columns.map((when, column) => {
        const square: Square = {
          name: `${label}, ${when}`,
          dots: (bySquare.get(`${column} ${row}`) ?? []).sort((a, b) => b.size - a.size),
          room: dotsAcross * down,
        };
        return renderSquare(square, column >= columns.length - 2 && row >= rows.length - 2, chart);
      });
      return [makeDiv('pm-row', label), ...squares];
    })
    .reverse();
  const element = buildElement(
    'div',
    { class: 'pm-chart', style: { '--columns': columns.length, '--rows': rows.length } },
    makeDiv('pm-axis', axis),
    lines,
    columns.map((label) => makeDiv('pm-column', label)),
  );
  element.addEventListener('keydown', (event) => {
    const controls = [...element.querySelectorAll<HTMLElement>('button:enabled')];
    if (moveFocusInRows(controls, event.key)) event.preventDefault();
  });
  return element;
}
