/*
 * Shows one of the person's quotes and moves on as time passes or at a press on the button. The
 * quotes are stored as one text and split by `quoteLines` at each use. The quote on show is the
 * one due by the clock plus the number skipped since, and skips lapse when the next quote falls
 * due. A block without quotes shows a form to enter them.
 */
import './quotes.css';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { memo, ownSignal, standingDiv } from '#foundation/ui/parts.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { whileShown } from '#foundation/ui/while-shown.ts';
import type { BlockContext, ConfigWriter, LateBlockKind } from '#pages/block-kinds.ts';
import { quoteIndex, quoteLines } from '#plan/pages/quotes.ts';
import { quietText } from './empty-block-text.ts';

/**
 * Far shorter than the shortest interval of 20 minutes, so a quote on show changes within about
 * half a minute of its time.
 */
const checkMs = 30_000;

/**
 * The ids are minutes as text, with 0 for a daily change.
 */
const changes = [
  { id: '20', label: 'Every 20 minutes' },
  { id: '60', label: 'Every hour' },
  { id: '240', label: 'Every 4 hours' },
  { id: '720', label: 'Every 12 hours' },
  { id: '0', label: 'Every day' },
] as const;

/**
 * Accepts a stored number as well as text: 60 and `'60'` both give an hour. Missing or unknown
 * values give the daily change.
 */
const changeOf = (every: unknown) => changes.find(({ id }) => id === String(every))?.id ?? '0';

function linesField(lines: unknown, rows: number, placeholder: string): HTMLTextAreaElement {
  const value = typeof lines === 'string' ? lines : '';
  return buildElement('textarea', { class: 'cmp-input', rows, placeholder, value, 'aria-label': 'Quotes' });
}

// The form and its text are kept through redraws of the page.
const quotesForm = memo(
  (blockId) => blockId,
  (_blockId: string, saveConfig: ConfigWriter): HTMLElement => {
    const fill = (form: HTMLElement) => {
      const field = linesField('', 4, 'One quote or affirmation per line');
      // A click on the button first makes the field lose focus, so `save` can run twice for one
      // text. Remembering what was saved stops the second write.
      let saved = '';
      const save = () => {
        if (!field.value.trim() || field.value === saved) return;
        saved = field.value;
        saveConfig({ lines: saved });
      };
      // Saves the text also if the person leaves the field without pressing the button.
      field.addEventListener('change', save);
      form.append(field, makeButton('mini-btn is-main', save, 'Save'));
    };
    return standingDiv('quotes-form', undefined, fill);
  },
);

/** One of the person's own quotes. After a while, the next one is shown. */
function renderQuotes(context: BlockContext): HTMLElement {
  const { block, saveConfig } = context;
  const { lines, every } = block.config;
  const quotes = quoteLines(lines);
  if (quotes.length === 0) {
    return saveConfig ? quotesForm(block.id, saveConfig) : quietText('No quotes yet');
  }
  const indexNow = () => quoteIndex(quotes.length, Number(changeOf(every)));
  // Holds the index that is due by the clock; the timer below sets it again while the block is on
  // show.
  const due = new Signal(indexNow());
  // How many quotes the person has skipped since the current one was due.
  const skipped = ownSignal(`skipped ${block.id}`, { due: due.value, count: 0 });
  // A count from an earlier due quote is ignored. With three quotes, index 1 due and two skips, (1
  // + 2) % 3 shows index 0. Once index 2 is due, the count is 0 again and index 2 is shown.
  const count = skipped.value.due === due.value ? skipped.value.count : 0;
  const text = quotes[(due.value + count) % quotes.length];
  const skip = () => {
    // Stores the due index with the count, so that a later draw can tell whether the count still
    // applies.
    skipped.value = { due: due.value, count: count + 1 };
  };
  const next = makeButton('mini-btn quotes-next', skip, 'Next');
  next.title = 'Show another';
  const element = makeDiv(
    'quotes',
    buildElement('blockquote', { class: 'quotes-text' }, text),
    quotes.length > 1 && next,
  );
  whileShown(element, checkMs, () => {
    due.value = indexNow();
  });
  return element;
}

/** Shows the person's own quotes, one at a time. */
export const quotesBlock: LateBlockKind = {
  draw: renderQuotes,
  needsSetup: ({ config }) => quoteLines(config.lines).length === 0,
  settings({ block, write }) {
    const { lines, every } = block.config;
    const field = linesField(lines, 6, 'One per line');
    // Unlike the form in the block, this also saves an empty text, which brings that form back.
    field.addEventListener('change', () => write({ lines: field.value }));
    return {
      content: [
        settingsRow('Quotes', field, { wide: true }),
        selectRow('Change', changeOf(every), changes, (picked) => write({ every: picked })),
      ],
    };
  },
};
