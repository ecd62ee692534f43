import { afterEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { button, press } from '#kit/screen.ts';
import { flushAllRichSaves, flushRichSave } from './drafts.ts';
import type { RichEditorOptions } from './editor-options.ts';
import { createRichEditor } from './rich-editor.ts';

const keys = (typed: string) => userEvent.keyboard(typed);
const saved = vi.fn<(html: string, text: string) => void>();

function body(): HTMLElement {
  const found = document.querySelector<HTMLElement>('.rich-wrap .rich-body');
  if (!found) throw new Error('There is no editor.');
  return found;
}

/** Opens an editor on a text, with the caret at its end. */
function write(html = '', options: Partial<RichEditorOptions> = {}): HTMLElement {
  const editor = createRichEditor({ key: 'note:1', html, save: saved, alwaysTools: true, ...options });
  document.body.append(editor);
  body().focus();
  const selection = getSelection();
  selection?.selectAllChildren(body());
  selection?.collapseToEnd();
  return editor;
}

/** Selects the first place where words stand in the text. */
function select(words: string, from = 0, to = words.length): void {
  const walker = document.createTreeWalker(body(), NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const at = node.textContent?.indexOf(words) ?? -1;
    if (at >= 0) return getSelection()?.setBaseAndExtent(node, at + from, node, at + to);
  }
  throw new Error(`“${words}” is not in the text.`);
}

const caretIn = (words: string, at = words.length) => select(words, at, at);

/** What is stored of the text as it stands. */
function stored(): string {
  flushAllRichSaves();
  return saved.mock.lastCall?.[0] ?? '';
}

afterEach(() => {
  flushRichSave('note:1');
  document.body.replaceChildren();
  saved.mockClear();
});

describe('typing', () => {
  test.each([
    ['Milk{Enter}Bread', '<p>Milk</p><p>Bread</p>'],
    ['# Trip{Enter}Pack', '<h1>Trip</h1><p>Pack</p>'],
    ['### Trip', '<h3>Trip</h3>'],
    ['#trip', '<p>#trip</p>'],
    ['- Milk{Enter}Bread{Enter}{Enter}Later', '<ul><li>Milk</li><li>Bread</li></ul><p>Later</p>'],
    ['- a{Enter}- b', '<ul><li>a</li><li>- b</li></ul>'],
    ['3) Milk{Enter}Bread', '<ol start="3"><li>Milk</li><li>Bread</li></ol>'],
    ['2026. A year', '<p>2026. A year</p>'],
    ['[[] Milk{Enter}Bread', '<ul class="chk"><li>Milk</li><li>Bread</li></ul>'],
    ['- a{Enter}{Tab}b{Enter}c{Enter}{Enter}d', '<ul><li>a<ul><li>b</li><li>c</li></ul></li><li>d</li></ul>'],
    ['- a{Backspace}{Backspace}b', '<p>b</p>'],
    ['a{Enter}{Enter}b', '<p>a</p><p><br></p><p>b</p>'],
  ])('%s', async (typed, html) => {
    write();
    await keys(typed);
    expect(stored()).toBe(html);
  });
});
