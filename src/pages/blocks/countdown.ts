import './countdown.css';
import { localDateOfKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { memo, standingDiv } from '#foundation/ui/parts.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { whileShown } from '#foundation/ui/while-shown.ts';
import type { BlockContext, ConfigWriter, LateBlockKind } from '#pages/block-kinds.ts';
import { daysUntil, deviceDay } from '#plan/pages/device-days.ts';
import { renderDatePicker } from './date-selects.ts';
import { quietText } from './empty-block-text.ts';

const minuteMs = 60_000;

const longDate = (day: string) =>
  localDateOfKey(day).toLocaleDateString(undefined, {
    weekday: 'short',
    month: 'long',
    day: 'numeric',
    year: 'numeric',
  });

const labelOf = (label: unknown) => (typeof label === 'string' ? label.trim() : '');

function labelField(hint: string, label = ''): HTMLInputElement {
  const field = textInput(hint, label);
  field.ariaLabel = 'What for';
  return field;
}

/** Asks for the event and its date. The form and its values are kept through redraws of the page. */
const countdownForm = memo(
  (blockId) => blockId,
  (_blockId: string, saveConfig: ConfigWriter): HTMLElement => {
    const fill = (form: HTMLElement) => {
      const label = labelField('What for? (Holiday, birthday…)');
      let date = deviceDay();
      const pick = renderDatePicker(date, (picked) => {
        date = picked;
      });
      const start = () => saveConfig({ date, label: label.value.trim() });
      form.append(label, pick, makeButton('mini-btn is-main', start, 'Start'));
    };
    return standingDiv('countdown-form', undefined, fill);
  },
);

function linesOf(days: number, date: string, label: string): { said: string; below: string } {
  const day = longDate(date);
  if (days === 0) return { said: label || 'The day is here', below: label && day };
  return { said: `${days > 0 ? 'until' : 'since'} ${label || day}`, below: label && day };
}

/** The number of days until a date, or since then. */
function renderCountdown(context: BlockContext): HTMLElement {
  const { block, saveConfig } = context;
  const { date, label } = block.config;
  // Makes the block redraw when the day changes on the device.
  const left = new Signal(daysUntil(date));
  const days = left.value;
  if (days === undefined) {
    return saveConfig ? countdownForm(block.id, saveConfig) : quietText('No date yet');
  }
  const { said, below } = linesOf(days, String(date), labelOf(label));
  const count = Math.abs(days);
  const element = makeDiv(
    days < 0 ? 'countdown is-past' : 'countdown',
    makeDiv(
      'countdown-figure',
      makeSpan('countdown-number', count || 'Today'),
      count > 0 && makeSpan('countdown-unit', count === 1 ? 'day' : 'days'),
    ),
    makeDiv('countdown-said', said),
    below && makeDiv('countdown-date', below),
  );
  whileShown(element, minuteMs, () => {
    left.value = daysUntil(date);
  });
  return element;
}

/** Counts the days to a date. */
export const countdownBlock: LateBlockKind = {
  draw: renderCountdown,
  needsSetup: ({ config }) => daysUntil(config.date) === undefined,
  settings({ block, write }) {
    const { date, label } = block.config;
    const field = labelField('Holiday, birthday…', labelOf(label));
    field.addEventListener('change', () => write({ label: field.value.trim() }));
    const shown = daysUntil(date) === undefined ? deviceDay() : String(date);
    return {
      content: [
        settingsRow('What for', field),
        settingsRow(
          'Date',
          renderDatePicker(shown, (picked) => picked !== date && write({ date: picked })),
        ),
      ],
    };
  },
};
