import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { buildSvg } from '#foundation/ui/icons.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { focusedLast } from './focus-state.ts';
import { renderPickList } from './pick-screen.ts';

const dots = 12;
const dotDistance = 62;

/** A tick in a circle, surrounded by coloured dots. */
function doneMark(): HTMLElement {
  const drawing = buildSvg('svg', { viewBox: '0 0 100 100', width: 100, height: 100 });
  drawing.append(
    buildSvg('circle', { cx: 50, cy: 50, r: 40 }),
    buildSvg('path', { d: 'M33 51.5l12 12 23-26' }),
  );
  const wreath = Array.from({ length: dots }, (_, index) => {
    const angle = (index / dots) * 2 * Math.PI;
    return buildElement('i', {
      class: 'fm-dot',
      style: {
        '--x': `${Math.round(Math.cos(angle) * dotDistance)}px`,
        '--y': `${Math.round(Math.sin(angle) * dotDistance)}px`,
        '--hue': index * 30,
      },
    });
  });
  return buildElement('div', { class: 'fm-done-mark', 'aria-hidden': 'true' }, drawing, wreath);
}

/** The screen after a task is done. It shows the time that the task took, and offers the next tasks. */
export function renderDoneScreen(context: PlanningContext, close: () => void): HTMLElement {
  const last = focusedLast.value;
  const said = last && [last.title, last.minutes > 0 && `${last.minutes} min`].filter(Boolean).join(' · ');
  const heading = buildElement('h3', { class: 'fm-next' }, 'What’s next?');
  return makeDiv(
    'fm-done',
    doneMark(),
    makeDiv('fm-head', buildElement('h2', null, 'Marked done'), said && buildElement('p', null, said)),
    renderPickList(context, close, heading, 'Done for now'),
  );
}
