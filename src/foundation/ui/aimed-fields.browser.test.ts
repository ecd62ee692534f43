/*
 * Taps a small form at points measured before a choice has moved its fields, and checks which
 * control gets the press. Each choice redraws the whole form, so a press has to find the successor
 * of a control that is gone. The log, the form and the flag for the extra field are shared, and
 * are set anew before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import './aimed-fields.ts';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';

const pressed: string[] = [];
let form: HTMLElement;
let extra: boolean;

function field(name: string, ...choices: string[]): HTMLElement {
  const press = (choice: string) => () => {
    pressed.push(`${name} ${choice}`);
    if (name === 'Day') extra = choice !== 'None';
    draw();
  };
  const row = makeDiv(
    '',
    choices.map((choice) => {
      const button = makeButton('', press(choice), choice);
      button.ariaPressed = 'false';
      return button;
    }),
  );
  row.role = 'group';
  row.ariaLabel = name;
  // The time is a little lower than what was there before.
  Object.assign(row.style, {
    height: '40px',
    paddingTop: name === 'Time' ? '12px' : '0',
    boxSizing: 'border-box',
  });
  // Several fields have a None button, so its name alone wouldn't identify it after a redraw.
  row.dataset.record = `field:${name}`;
  return row;
}

/** Draws the form anew, as after any choice. With a day, there is also a field for the time. */
function draw(): void {
  const note = buildElement('textarea', { 'aria-label': 'Note', style: 'display: block; height: 30px' });
  setChildren(
    form,
    field('Day', 'Today', 'None'),
    extra && field('Time', '9am', 'None'),
    field('Impact', 'Low', 'None'),
    note,
  );
}

beforeEach(() => {
  pressed.splice(0);
  extra = false;
  // This element outlives the redraws, and replaced controls are looked up within it.
  form = buildElement('div', { role: 'dialog' });
  setChildren(document.body, form);
  draw();
});

function placeOf(control: string | Element | undefined): [number, number] {
  const element = typeof control === 'string' ? form.querySelector(control) : control;
  const { left, top } = element?.getBoundingClientRect() ?? new DOMRect();
  return [left + 5, top + 5];
}

function tap([clientX, clientY]: [number, number], afterMs = 0): void {
  const target = document.elementFromPoint(clientX, clientY);
  const timeStamp = { value: performance.now() + afterMs };
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'click']) {
    const event = new PointerEvent(type, { clientX, clientY, detail: 1, bubbles: true, cancelable: true });
    // An own property hides the read-only time of the event, so a later press can be simulated
    // without waiting.
    target?.dispatchEvent(Object.defineProperty(event, 'timeStamp', timeStamp));
  }
}

const today = '[data-record="field:Day"] button';
const low = '[data-record="field:Impact"] button';

test('who goes down a form presses what they saw, also after a field has come in above', () => {
  // All places are taken before the first tap. From the top of the form, Impact starts at 40 and
  // the note at 80; once Time is in, they start at 80 and 120, so the third tap lands on the
  // Impact row.
  const [first, second, third] = [placeOf(today), placeOf(low), placeOf('textarea')];
  tap(first);
  tap(second);
  tap(third);
  expect(pressed).toEqual(['Day Today', 'Impact Low']);
  expect(document.activeElement?.ariaLabel).toBe('Note');
});

const nextFrame = () => new Promise(requestAnimationFrame);

test.each([
  [100, 'lower part', 'Impact Low'],
  [500, 'lower part', 'Time 9am'],
  [500, 'middle', 'Impact Low'],
  [900, 'middle', 'Time 9am'],
])(
  '%i ms after a field has come in, a press on the %s of what was there means “%s”',
  async (afterMs, part, means) => {
    const { top, height } = form.querySelector(low)?.getBoundingClientRect() ?? new DOMRect();
    const [x] = placeOf(low);
    tap(placeOf(today));
    // The time of the change is noted only in the second frame. Before that it is infinite, and
    // the delay of the tap would make no difference.
    for (let frame = 0; frame < 3; frame++) await nextFrame();
    // The Time button lies 12 pixels lower than Impact's did. A press 2 below the old middle is
    // thus 10 above the new one, and the old one wins while both are possible. Near the old lower
    // edge, the new middle is closer.
    tap([x, part === 'middle' ? top + height / 2 + 2 : top + height - 1], afterMs);
    expect(pressed).toEqual(['Day Today', means]);
  },
);

test('a press on what has opened over the form is not for the form', () => {
  const second = placeOf(low);
  tap(placeOf(today));
  const over = makeButton('', () => pressed.push('over'), 'Save');
  Object.assign(over.style, { position: 'fixed', inset: '0' });
  // The new dialog isn't the one that the remembered controls were in, so the press stays with its
  // own target.
  document.body.append(buildElement('div', { role: 'dialog' }, over));
  tap(second);
  expect(pressed).toEqual(['Day Today', 'over']);
});
