import { isRedoKey, isUndoKey } from '#foundation/ui/fields.ts';
import { followChanges } from '#foundation/ui/redraw.ts';
import { kindOfInput, TextHistory, type TextMoment } from '#foundation/ui/text-history.ts';
import { mergePlainTexts, mergeWritten, movedPlaces } from '#plan/sync/merge-texts.ts';

/** A text with the line breaks that fields have. */
const asInFields = (text: string) => text.replace(/\r\n?/g, '\n');

/**
 * Shows in a field what others write in the same text, also while the person is writing there. Their own words, caret
 * and steps to undo stay. `latest` returns the stored text, and the field's default value is the one that it has gone
 * on from.
 */
export function showOthersWords(field: HTMLTextAreaElement, latest: () => string | undefined): void {
  const history = new TextHistory(mergePlainTexts);
  let isComposing = false;
  let isDeleted = latest() === undefined;
  const moment = (): TextMoment => ({
    html: field.value,
    start: field.selectionStart,
    end: field.selectionEnd,
  });
  const show = ({ html, start, end }: TextMoment) => {
    const { scrollTop } = field;
    const places = movedPlaces(field.value, html, [field.selectionStart, field.selectionEnd]);
    field.value = html;
    const [from = 0, to = from] = start < 0 ? places : [start, end];
    // In some browsers, this would take the focus.
    if (document.activeElement === field) field.setSelectionRange(from, to);
    field.scrollTop = scrollTop;
  };
  const takeIn = () => {
    const [text, before, base] = [latest(), field.value, asInFields(field.defaultValue)];
    if (text === undefined) isDeleted = true;
    if (isComposing || text === undefined || (asInFields(text) === base && !isDeleted)) return;
    const stored = asInFields(text);
    // A restored text may lack the last words that were saved here.
    const merged = isDeleted
      ? (mergeWritten('note', undefined, before, stored) ?? stored)
      : mergePlainTexts(base, before, stored);
    if (merged !== before) {
      show({ html: merged, start: -1, end: -1 });
      history.noteOthers(before, merged);
    }
    field.defaultValue = text;
    if (isDeleted) field.dispatchEvent(new Event('input', { bubbles: true }));
    isDeleted = false;
  };
  followChanges(field, takeIn);

  /** Undoes or redoes a step of the person. If there is none, the event goes on to the page. */
  const step = (event: Event, direction: 'undo' | 'redo') => {
    const then = history[direction](moment());
    if (!then) return;
    event.preventDefault();
    event.stopPropagation();
    show(then);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
  field.addEventListener('compositionstart', () => {
    isComposing = true;
  });
  field.addEventListener('compositionend', () => {
    isComposing = false;
  });
  field.addEventListener('beforeinput', (event) => {
    if (event.inputType === 'historyUndo') step(event, 'undo');
    else if (event.inputType === 'historyRedo') step(event, 'redo');
    else history.before(kindOfInput(event.inputType), moment);
  });
  // When a script changes the text, browsers forget their own steps, and then don't report these keys as input.
  field.addEventListener('keydown', (event) => {
    if (isUndoKey(event)) step(event, 'undo');
    else if (isRedoKey(event)) step(event, 'redo');
  });
}
