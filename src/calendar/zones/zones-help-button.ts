import './zones-help-button.css';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';

// In pixels.
const [gap, edge, roomToRight] = [6, 8, 320];

const helpText =
  'Hours you set aside for one kind of work, like Work 9–5 or Fitness 6–7 AM. Give a zone its hours (pick the days, like M T W or every day, and a time; add other hours for other days) and link the lists, pillars or habits that go in it. Auto-schedule puts a list’s tasks in its zones first. In List Settings › New tasks, choose Its zones only, or Anytime to also use open time. A zone linked to nothing is open time. Do not schedule is built in: nothing is ever scheduled there.';

/** The button that explains dedicated zones. */
export function zonesHelpButton(): HTMLButtonElement {
  const label = 'What are Dedicated zones?';
  let close: (() => void) | undefined;
  const toggle = () => {
    if (close) {
      close();
      return;
    }
    const help = buildElement(
      'p',
      { class: 'zones-help', role: 'note', tabIndex: -1 },
      buildElement('b', null, 'Dedicated zones. '),
      helpText,
    );
    const place = () => {
      const { left, bottom } = button.getBoundingClientRect();
      help.style.left = `${Math.max(edge, Math.min(left - edge, innerWidth - roomToRight))}px`;
      help.style.top = `${bottom + gap}px`;
    };
    close = openFloating({
      element: help,
      anchor: button,
      place,
      onClose: () => {
        close = undefined;
      },
    });
    help.focus({ preventScroll: true });
  };
  const button = makeButton('side-act is-steady', toggle, '?');
  button.ariaLabel = button.title = label;
  return button;
}
