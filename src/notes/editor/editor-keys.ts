import { leaveField, leaveFieldFor } from '#foundation/ui/focus.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { yellowHighlight } from './colour-row.ts';
import type { RichEditorOptions } from './editor-options.ts';
import { formLines } from './lines.ts';
import { currentItem, indentListItem, listAround, outdentListItem } from './lists.ts';
import type { WrittenText } from './written-text.ts';

type Action = (text: WrittenText) => void;

const headingBy =
  (level: number): Action =>
  (text) =>
    text.reshape((body) => formLines(body, `h${level}`));

/** The line with the cursor, if it can be ticked. */
function currentCheck({ body }: WrittenText): ReturnType<typeof currentItem> {
  const item = currentItem(body);
  return item && listAround(item)?.classList.contains('chk') ? item : undefined;
}

function tickCurrent(text: WrittenText): void {
  const item = currentCheck(text);
  if (item) text.toggleTick(item);
}

/** The shortcuts with Ctrl or Cmd. */
const keys: Readonly<Record<string, Action>> = {
  KeyZ: (text) => text.undo(),
  'Shift+KeyZ': (text) => text.redo(),
  KeyY: (text) => text.redo(),
  // Not every browser has these itself.
  KeyB: (text) => text.command('bold'),
  KeyI: (text) => text.command('italic'),
  KeyU: (text) => text.command('underline'),
  'Shift+KeyX': (text) => text.command('strikeThrough'),
  'Shift+KeyH': (text) => text.command('hiliteColor', yellowHighlight),
  'Alt+Digit1': headingBy(1),
  'Alt+Digit2': headingBy(2),
  'Alt+Digit3': headingBy(3),
  Enter: tickCurrent,
};

/** The name of a key by its letter. On keyboards without Latin letters, it is the key at the same position. */
function nameOf({ key, code }: KeyboardEvent): string {
  return /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;
}

/** Keeps the toolbar visible after Escape, so that the next Tab can reach it. */
function keepToolsInReach(editor: HTMLElement | null): void {
  editor?.classList.add('is-left');
  const over = new AbortController();
  const hide = () => {
    editor?.classList.remove('is-left');
    over.abort();
  };
  for (const event of ['focusin', 'pointerdown']) window.addEventListener(event, hide, over);
}

/** Handles the shortcuts of the editor. Keys that are pressed in it don't trigger the shortcuts of the page. */
export function richEditorKeys(text: WrittenText, { onEscape }: Pick<RichEditorOptions, 'onEscape'>): void {
  takeEscape(text.body, () => {
    if (onEscape) {
      onEscape();
      return true;
    }
    // Within a list, Tab indents. So Escape is the way to reach what comes after the text.
    const dialog = text.body.closest<HTMLElement>('[role="dialog"]');
    if (dialog) leaveFieldFor(dialog);
    else leaveField();
    keepToolsInReach(text.body.parentElement);
    return true;
  });
  text.body.addEventListener('keydown', (event) => {
    const { code, shiftKey, altKey } = event;
    const withCommand = event.ctrlKey || event.metaKey;
    const isTab = code === 'Tab' && !withCommand && !altKey;
    const isSave = event.key === 'Enter' && withCommand && !currentCheck(text);
    // Other Tab presses are passed on, because the window around the editor may handle them.
    if (isSave || (isTab && !currentItem(text.body))) return;
    event.stopPropagation();
    // The right Alt key is used for typing characters, but browsers report it as Ctrl with Alt.
    if (event.isComposing || event.getModifierState('AltGraph')) return;
    if (isTab) {
      event.preventDefault();
      text.reshape(shiftKey ? outdentListItem : indentListItem);
    }
    if (!withCommand) return;
    const name = (altKey ? 'Alt+' : '') + (shiftKey ? 'Shift+' : '') + nameOf(event);
    const action = keys[name];
    if (!action) return;
    event.preventDefault();
    action(text);
  });
}
