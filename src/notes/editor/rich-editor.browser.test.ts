import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { closeSideWindow, openSideWindow } from '#foundation/ui/side-window.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import '#foundation/theme.css';
import { button, holdAnimations, press, toastText } from '#kit/screen.ts';
import { flushAllRichSaves, flushRichSave } from './drafts.ts';
import type { RichEditorOptions, StoredText } from './editor-options.ts';
import { createRichEditor } from './rich-editor.ts';

const keys = (typed: string) => userEvent.keyboard(typed);
const saved = vi.fn<(html: string, text: string) => void>();

function body(): HTMLElement {
  const found = document.querySelector<HTMLElement>('.rich-wrap .rich-body');
  if (!found) throw new Error('There is no editor.');
  return found;
}

/** Opens an editor with a text, and puts the caret at its end. */
function write(html = '', options: Partial<RichEditorOptions> = {}): HTMLElement {
  const editor = createRichEditor({ key: 'note:1', html, save: saved, alwaysTools: true, ...options });
  document.body.append(editor);
  body().focus();
  const selection = getSelection();
  selection?.selectAllChildren(body());
  selection?.collapseToEnd();
  return editor;
}

/** Selects the first occurrence of some words, or a part of it. */
function select(words: string, from = 0, to = words.length): void {
  const walker = document.createTreeWalker(body(), NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const at = node.textContent?.indexOf(words) ?? -1;
    if (at < 0) continue;
    getSelection()?.setBaseAndExtent(node, at + from, node, at + to);
    return;
  }
  throw new Error(`“${words}” is not in the text.`);
}

const caretIn = (words: string, at = words.length) => select(words, at, at);

/** The markup that would be saved for the current text. */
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
    ['# 2. Trip{Enter}Pack', '<h1>2. Trip</h1><p>Pack</p>'],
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

test('a break that a browser leaves at the end of a line is not saved as an empty line', async () => {
  write('<p>Milk<br></p><ul><li>Rice<br><ul><li>brown</li></ul></li></ul><p>Tea<br><br></p>');
  caretIn('Milk');
  await keys('!');
  expect(stored()).toBe('<p>Milk!</p><ul><li>Rice<ul><li>brown</li></ul></li></ul><p>Tea<br><br></p>');
});

test('a line that was selected by a triple click is replaced without joining the next one', async () => {
  write('<h2>Monday</h2><p>Call Ann</p><p><br></p><p>Rest</p>');
  const line = (at: number) => body().children[at] as HTMLElement;
  await userEvent.tripleClick(line(0));
  await keys('Tuesday');
  await userEvent.tripleClick(line(1));
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'Swim\n\n');
  body().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  expect(stored()).toBe('<h2>Tuesday</h2><p>Swim</p><p><br></p><p>Rest</p>');
});

describe('while others write in the same text', () => {
  const stored = new Signal<StoredText | undefined>(undefined);
  const save = (html: string) => {
    stored.value = { html };
  };
  /** What others make of the stored text. */
  const others = (change: (html: string) => string) => {
    stored.value = { html: change(stored.value?.html ?? '') };
    drawNow();
  };
  let texts = 0;
  const open = (html: string) => {
    save(html);
    write(html, { key: `shared:${++texts}`, latest: () => stored.value, save });
  };

  test.each([
    ['a line above and one below', 'Milk', '<p>Eggs</p><p>Milk!</p><p>Rice</p>'],
    ['words in the same line', 'Milk', '<p>Buy Milk! today</p>'],
    ['another line, where a word is selected', 'Mi', '<p>Eggs</p><p>!lk</p>'],
  ])('%s are shown, and the caret stays at its words', async (_, selected, html) => {
    open('<p>Milk</p>');
    if (selected === 'Milk') caretIn('Milk');
    else select(selected);
    others(() => html.replace('!lk', 'Milk').replace('!', ''));
    await keys('!');
    flushAllRichSaves();
    expect(stored.value?.html).toBe(html);
  });

  test('words written in a text that somebody deletes are in it again when it is restored', async () => {
    let isTaken = true;
    write('<p>Cake</p>', { latest: () => stored.value, save: (html) => isTaken && save(html) });
    save('<p>Cake</p>');
    drawNow();
    await keys(' and tea');
    flushAllRichSaves();
    // The account had deleted it before the last words arrived.
    isTaken = false;
    stored.value = undefined;
    drawNow();
    await keys(' with sugar');
    flushAllRichSaves();
    isTaken = true;
    others(() => '<p>Cake</p>');
    flushAllRichSaves();
    expect(stored.value).toEqual({ html: '<p>Cake and tea with sugar</p>' });
  });

  test('undoing and redoing changes only what the person wrote', async () => {
    open('<p>Milk</p>');
    await keys('{Enter}Bread');
    others((html) => `<p>Eggs</p>${html}`);
    await keys(' and rye');
    flushAllRichSaves();
    others((html) => html.replace('Eggs', 'Six eggs'));
    expect(body().innerHTML).toBe('<p>Six eggs</p><p>Milk</p><p>Bread and rye</p>');
    for (let step = 0; step < 3; step++) await keys('{Control>}z{/Control}');
    expect(body().innerHTML).toBe('<p>Six eggs</p><p>Milk</p>');
    for (let step = 0; step < 3; step++) await keys('{Control>}y{/Control}');
    expect(body().innerHTML).toBe('<p>Six eggs</p><p>Milk</p><p>Bread and rye</p>');
  });
});

describe('lists', () => {
  const nested = '<ul><li>a<ul><li>b</li><li>c</li></ul></li></ul>';

  test('Tab and Shift+Tab move items in and out, and the items below stay nested', async () => {
    write(nested);
    caretIn('b');
    await keys('{Shift>}{Tab}{/Shift}');
    expect(stored()).toBe('<ul><li>a</li><li>b<ul><li>c</li></ul></li></ul>');
    await keys('{Tab}');
    expect(stored()).toBe('<ul><li>a<ul><li>b<ul><li>c</li></ul></li></ul></li></ul>');
    caretIn('a');
    await keys('{Tab}!');
    expect(stored()).toMatch(/^<ul><li>a!<ul>/);
  });

  test('an item that moves out stays above the items of other kinds that were below it', async () => {
    write('<ul><li>a<ol><li>b</li><li>c</li></ol><ul class="chk"><li>d</li></ul></li></ul>');
    caretIn('b');
    await keys('{Shift>}{Tab}{/Shift}');
    expect(stored()).toBe('<ul><li>a</li><li>b<ol><li>c</li></ol><ul class="chk"><li>d</li></ul></li></ul>');
  });

  test('buttons turn all selected lines into a list, change its kind, and take single items out', async () => {
    write('<p>a</p><h2>b</h2><p>c</p>');
    await keys('{Control>}a{/Control}');
    await userEvent.click(button('Bulleted list'));
    expect(stored()).toBe('<ul><li>a</li><li><h2>b</h2></li><li>c</li></ul>');
    await userEvent.click(button('Checklist'));
    expect(stored()).toBe('<ul class="chk"><li>a</li><li><h2>b</h2></li><li>c</li></ul>');
    expect(button('Checklist').ariaPressed).toBe('true');
    caretIn('a');
    await keys('{ArrowLeft}');
    await userEvent.click(button('Checklist'));
    expect(stored()).toBe('<p>a</p><ul class="chk"><li><h2>b</h2></li><li>c</li></ul>');
  });

  test('checkboxes are added and removed for an item and those below it, not for those above', async () => {
    write('<ol><li>a</li><li>b</li><li>c</li></ol>');
    caretIn('b');
    await userEvent.click(button('Checklist'));
    expect(stored()).toBe('<ol><li>a</li></ol><ul class="chk"><li>b</li><li>c</li></ul>');
    caretIn('c');
    await userEvent.click(button('Numbered list'));
    expect(stored()).toBe('<ol><li>a</li></ol><ul class="chk"><li>b</li></ul><ol><li>c</li></ol>');
  });

  test('Enter after a line with a list marker turns it into a list item', async () => {
    write('<p>2. Oat <b>milk</b></p>');
    await keys('{Enter}Bread');
    expect(stored()).toBe('<ol start="2"><li>Oat <b>milk</b></li><li>Bread</li></ol>');
  });

  test('Enter in the heading of a list item keeps what is nested in it below the new line', async () => {
    write('<ol><li><h2>one two</h2><ul><li>in</li></ul></li></ol>');
    caretIn('one ');
    await keys('{Enter}!');
    expect(stored()).toBe('<ol><li><h2>one </h2></li><li><h2>!two</h2><ul><li>in</li></ul></li></ol>');
    caretIn('two');
    await keys('{Enter}three');
    expect(stored()).toMatch(/<h2>!two<\/h2><\/li><li>three(<br>)?<ul><li>in<\/li>/);
  });

  test('Backspace right after a marker brings it back as it was typed, and otherwise ends the list', async () => {
    write();
    await keys('- {Backspace}Who is there?{Enter}- a{Backspace}{Backspace}Me');
    expect(stored()).toBe('<p>- Who is there?</p><p>Me</p>');
  });

  test('a marker stays as it was typed after its format is undone', async () => {
    write();
    await keys('- {Control>}z{/Control}Who is there?{Enter}Me');
    expect(stored()).toBe('<p>- Who is there?</p><p>Me</p>');
    await keys('{Enter}- Milk');
    expect(stored()).toBe('<p>- Who is there?</p><p>Me</p><ul><li>Milk</li></ul>');
  });

  test('a split list is merged again when the line between its parts is deleted', async () => {
    write('<ol><li>a</li><li>b</li><li>c</li></ol>');
    caretIn('b', 0);
    await keys('{Backspace}');
    expect(stored()).toBe('<ol><li>a</li></ol><p>b</p><ol><li>c</li></ol>');
    await keys('{Backspace}');
    expect(stored()).toBe('<ol><li>ab</li><li>c</li></ol>');
  });

  test('pressing a checkbox ticks its item, pressing the text doesn’t, and the next item starts unticked', async () => {
    write('<ul class="chk"><li>Milk</li></ul>');
    const item = body().querySelector('li') as HTMLElement;
    await userEvent.click(item, { position: { x: 60, y: 8 } });
    expect(item.className).toBe('');
    await userEvent.click(item, { position: { x: 6, y: 8 } });
    caretIn('Milk');
    await keys('{Enter}Bread');
    expect(stored()).toBe('<ul class="chk"><li class="done">Milk</li><li>Bread</li></ul>');
    expect(saved.mock.lastCall?.[1]).toBe('[x] Milk\n[ ] Bread');
  });
});

describe('text formatting', () => {
  test('shortcuts and buttons format the selected text and keep it selected', async () => {
    write('<p>one two three</p>');
    select('one');
    await keys('{Control>}b{/Control}{Control>}{Shift>}x{/Shift}{/Control}');
    select('two');
    await userEvent.click(button('Italic'));
    expect(getSelection()?.toString()).toBe('two');
    expect(stored()).toBe('<p><b><s>one</s></b> <i>two</i> three</p>');
  });

  test('formats that are chosen before typing apply to the typed text', async () => {
    write('<p>a</p>');
    await userEvent.click(button('Bold'));
    await keys('b');
    await userEvent.click(button('Bold'));
    await keys('c');
    expect(stored()).toBe('<p>a<b>b</b>c</p>');
  });

  test('a menu formats all selected lines and then shows its title again', async () => {
    write('<p>a</p><p>b</p>');
    await keys('{Control>}a{/Control}');
    const menu = document.querySelector('select[title="Text style"]') as HTMLSelectElement;
    await userEvent.selectOptions(menu, 'Heading 2');
    expect(stored()).toBe('<h2>a</h2><h2>b</h2>');
    expect(menu.selectedOptions[0]?.text).toBe('Text style');
  });

  test('colours can be set and removed without leaving extra markup', async () => {
    write('<p>one two three</p>');
    select('one two');
    press('Text color and highlight');
    await userEvent.click(button('Blue'));
    await keys('{Control>}{Shift>}h{/Shift}{/Control}');
    const painted = 'color: rgb(37, 99, 235); background-color: rgb(255, 243, 168);';
    expect(stored()).toBe(`<p><span style="${painted}">one two</span> three</p>`);
    press('Text color and highlight');
    await userEvent.click(button('Default color'));
    press('Text color and highlight');
    await userEvent.click(button('No highlight'));
    expect(stored()).toBe('<p>one two three</p>');
  });

  test('formatted words and links can have colours of their own', async () => {
    const link = '<a data-k="task" data-id="t-1">Ann</a>';
    write(`<p><b>one</b> ${link}</p>`);
    for (const words of ['one', 'Ann']) {
      select(words);
      await keys('{Control>}{Shift>}h{/Shift}{/Control}');
    }
    const painted = (words: string) => `<span style="background-color: rgb(255, 243, 168);">${words}</span>`;
    expect(stored()).toBe(`<p><b>${painted('one')}</b> ${link.replace('Ann', painted('Ann'))}</p>`);
  });

  test('joining lines doesn’t copy styles of the page into the text', async () => {
    write('<p>a</p><blockquote>b</blockquote><h1>c</h1>');
    caretIn('c', 0);
    await keys('{Backspace}');
    caretIn('b', 0);
    await keys('{Backspace}{Backspace}');
    expect(stored()).toBe('<p>abc</p>');
  });
});

describe('many lines', () => {
  const lines = Array.from({ length: 120 }, (_, at) => `line ${at}.`);
  const before = lines.map((line, at) => (at > 50 ? `<p><b>${line}</b></p>` : `<p>${line}</p>`)).join('');

  /** Selects from the middle of the second line to that of the last but one. */
  function selectMost(): void {
    write(before);
    select('line 1.', 5);
    const { anchorNode: start } = getSelection() ?? {};
    select('line 118.', 0, 5);
    const { focusNode: end } = getSelection() ?? {};
    if (start && end) getSelection()?.setBaseAndExtent(start, 5, end, 5);
  }

  test('get a format together, and lose it together', async () => {
    selectMost();
    await keys('{Control>}b{/Control}');
    const html = stored();
    expect(html.slice(0, 60)).toBe('<p>line 0.</p><p>line <b>1.</b></p><p><b>line 2.</b></p><p><');
    expect(html.match(/<b>/g)).toHaveLength(119);
    expect(getSelection()?.toString()).toMatch(/^1\.\n.*\nline $/s);
    await keys('{Control>}b{/Control}');
    expect(stored()).toContain('<p>line 1.</p><p>line 2.</p>');
    expect(stored()).toContain('<p>line 117.</p><p>line <b>118.</b></p><p><b>line 119.</b></p>');
    await keys('{Control>}zz{/Control}');
    expect(stored()).toBe(before);
  });

  test('keep their format if changing it would take long', async () => {
    const long = '<p>line</p>'.repeat(720);
    write(long);
    getSelection()?.selectAllChildren(body());
    await keys('{Control>}b{/Control}');
    expect([toastText(), body().querySelector('b')]).toEqual(['Select fewer lines.', null]);
    removeToasts();
    getSelection()?.setBaseAndExtent(body(), 0, body(), 9);
    await keys('{Control>}b{/Control}');
    expect([toastText(), body().querySelectorAll('b')]).toMatchObject([undefined, { length: 9 }]);
  });

  test.each([
    ['{Delete}', 'line 118.'],
    ['x', 'line x118.'],
    ['{Enter}', 'line </p><p>118.'],
  ])('are replaced by %s, and come back', async (typed, joined) => {
    selectMost();
    await keys(typed);
    const html = stored()
      .replaceAll(/<\/?b>/g, '')
      .replaceAll('&nbsp;', ' ');
    expect(html).toBe(`<p>line 0.</p><p>${joined}</p><p>line 119.</p>`);
    await keys('{Control>}z{/Control}');
    expect(stored()).toBe(before);
  });

  test('stay when the browser changes only their direction', async () => {
    selectMost();
    const inputType = 'formatSetBlockTextDirection';
    body().dispatchEvent(new InputEvent('beforeinput', { inputType, bubbles: true }));
    expect(body().childElementCount).toBe(120);
  });

  test('of a list go, and what isn’t selected stays in it', async () => {
    const inner = lines.map((line) => `<li>${line}</li>`).join('');
    write(`<ul><li>Milk<ul>${inner}</ul></li><li>Bread</li></ul><p>Later</p>`);
    caretIn('Milk', 2);
    const { anchorNode: start } = getSelection() ?? {};
    caretIn('line 118.', 5);
    const { anchorNode: end } = getSelection() ?? {};
    if (start && end) getSelection()?.setBaseAndExtent(start, 2, end, 5);
    await keys('{Delete}');
    expect(stored()).toBe('<ul><li>Mi118.<ul><li>line 119.</li></ul></li><li>Bread</li></ul><p>Later</p>');
  });
});

describe('undo', () => {
  test('reverts changes of the editor as well as typing, and survives a redraw', async () => {
    write();
    await keys('Milk{Enter}- Bread');
    expect(stored()).toBe('<p>Milk</p><ul><li>Bread</li></ul>');
    await keys('{Control>}z{/Control}{Control>}z{/Control}');
    expect(stored()).toBe('<p>Milk</p><p>-&nbsp;</p>');
    redraw(stored());
    await keys('{Control>}{Shift>}z{/Shift}{/Control}');
    expect(stored()).toBe('<p>Milk</p><ul><li><br></li></ul>');
    await keys('{Control>}z{/Control}{Control>}z{/Control}{Control>}z{/Control}{Control>}z{/Control}');
    expect(stored()).toBe('');
    expect(body().classList).toContain('is-blank');
  });

  test('doesn’t remove text that another device has written in the meantime', async () => {
    write('<p>one</p>');
    await keys('!');
    expect(stored()).toBe('<p>one!</p>');
    await keys('?');
    redraw('<p>one!</p><p>two</p>');
    await vi.waitFor(() => expect(document.activeElement).toBe(body()));
    await keys('{Control>}z{/Control}');
    expect(body().innerHTML).toBe('<p>one!?</p><p>two</p>');
  });

  test('still works after the text was closed, unless it was changed elsewhere since', async () => {
    write();
    await keys('Milk{Enter}Bread');
    const html = stored();
    /** Closes the window with the text and opens it again. */
    const comeBack = (text: string) => {
      body().blur();
      flushRichSave('note:1');
      document.body.replaceChildren();
      write(text);
    };
    comeBack(html);
    await keys('{Control>}z{/Control}');
    expect(stored()).toBe('<p>Milk</p><p><br></p>');
    comeBack('<p>Eggs</p>');
    await keys('{Control>}z{/Control}');
    expect(body().textContent).toBe('Eggs');
  });
});

describe('pasting', () => {
  /** Copies a part of another web page. */
  async function copy(markup: string): Promise<void> {
    const page = document.createElement('article');
    page.innerHTML = markup;
    document.body.append(page);
    getSelection()?.selectAllChildren(page);
    await userEvent.copy();
    page.remove();
  }

  test('a part of a web page inserts its text line by line, without markup', async () => {
    await copy(
      '<h1 style="color: red">News</h1><p>One&nbsp;<b onclick="x()">bold</b> <a href="https://a.example">word</a></p>' +
        '<ul><li>first</li><li>second</li></ul><img src="data:,"><p>Last</p>',
    );
    write('<p>Before after</p>');
    caretIn('Before ');
    await userEvent.paste();
    await keys('!');
    expect(stored()).not.toMatch(/<(?!\/?p>|br>)/);
    expect(saved.mock.lastCall?.[1].replace(/\n+/g, '\n')).toBe(
      'Before News\nOne bold word\nfirst\nsecond\nLast!after',
    );
  });

  test('several lines become several list items, and what follows the caret ends up in the last one', async () => {
    await copy('<p>one</p><p>two</p>');
    write('<ul class="chk"><li class="done">ab<ul class="chk"><li>in</li></ul></li></ul>');
    caretIn('a');
    await userEvent.paste();
    expect(stored()).toBe(
      '<ul class="chk"><li class="done">aone</li><li>twob<ul class="chk"><li>in</li></ul></li></ul>',
    );
    document.body.replaceChildren();
    write('<ol><li><h2>ab</h2><ul><li>in</li></ul></li></ol>', { key: 'note:2' });
    getSelection()?.collapse(document.querySelector('h2')?.firstChild ?? null, 1);
    await userEvent.paste();
    expect(stored()).toBe('<ol><li><h2>aone</h2></li><li><h2>twob</h2><ul><li>in</li></ul></li></ol>');
  });

  test('a whole line that is pasted before an item becomes an item of its own, and ticks stay with their words', () => {
    write('<ul class="chk"><li>read</li><li class="done">swim</li></ul>');
    caretIn('swim', 0);
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'pay\n');
    body().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
    expect(stored()).toBe('<ul class="chk"><li>read</li><li>pay</li><li class="done">swim</li></ul>');
  });

  test('words that are dragged to another place keep their format and link, and return with one undo', async () => {
    const link = '<a data-k="task" data-id="t-1">call <i>Ann</i></a>';
    write(`<p><b>one ${link}</b> two</p>`);
    const before = body().innerHTML;
    select('Ann');
    const event = (type: string, inputType: string, dataTransfer: DataTransfer | null = null) =>
      new InputEvent(type, { inputType, dataTransfer, bubbles: true, cancelable: true });
    const dragged = new DataTransfer();
    dragged.setData('text/plain', 'Ann');
    body().dispatchEvent(event('beforeinput', 'deleteByDrag'));
    getSelection()?.deleteFromDocument();
    body().dispatchEvent(event('input', 'deleteByDrag'));
    caretIn('two');
    body().dispatchEvent(event('beforeinput', 'insertFromDrop', dragged));
    expect(stored()).toBe(
      '<p><b>one <a data-k="task" data-id="t-1">call </a></b> two' +
        '<b><a data-k="task" data-id="t-1"><i>Ann</i></a></b></p>',
    );
    await keys('{Control>}z{/Control}');
    expect(body().innerHTML).toBe(before);
  });

  test.each(['copy', 'cut'])('lines come back as they were after %s and paste', async (type) => {
    const before = '<p>one</p><p><br></p><p><b>two</b></p><p>three</p>';
    write(before);
    select('one');
    const { anchorNode: start } = getSelection() ?? {};
    select('two');
    const { focusNode: end } = getSelection() ?? {};
    if (start && end) getSelection()?.setBaseAndExtent(start, 1, end, 3);
    const clipboardData = new DataTransfer();
    const send = (name: string) =>
      body().dispatchEvent(new ClipboardEvent(name, { clipboardData, bubbles: true, cancelable: true }));
    send(type);
    expect(clipboardData.getData('text/plain')).toBe('ne\n\ntwo');
    expect(clipboardData.getData('text/html')).toBe('<p>ne</p><p><br></p><p><b>two</b></p>');
    expect(body().innerHTML).toBe(type === 'cut' ? '<p>o</p><p>three</p>' : before);
    send('paste');
    expect(stored()).toBe('<p>one</p><p><br></p><p>two</p><p>three</p>');
    await keys('{Control>}z{/Control}');
    if (type === 'cut') await keys('{Control>}z{/Control}');
    expect(body().innerHTML).toBe(before);
  });

  test('text from a word processor keeps its lines, indents and columns', async () => {
    write('<p>x</p>');
    select('x');
    const data = new DataTransfer();
    data.setData('text/html', '<p class=MsoNormal><o:p>Sum</o:p></p>');
    data.setData('text/plain', 'Sum\r\n\tRent\t 700\r\n');
    body().dispatchEvent(
      new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }),
    );
    expect(stored()).toBe(
      '<p>Sum</p><p>&nbsp;&nbsp;&nbsp;&nbsp;Rent&nbsp;&nbsp;&nbsp;&nbsp; 700</p><p><br></p>',
    );
  });
});

describe('links', () => {
  const addLink = async (address: string) => {
    await userEvent.click(button('Link'));
    await keys(`${address}{Enter}`);
  };

  test('an address without a scheme becomes a web address, and typing continues after the link', async () => {
    write('<p>See&nbsp;</p>');
    await addLink('example.org/a');
    await keys('now');
    const link = '<a href="https://example.org/a" target="_blank" rel="noopener noreferrer">';
    expect(stored()).toBe(`<p>See ${link}example.org/a</a>&nbsp;now</p>`);
    select('See');
    await addLink('example.org/b');
    expect(stored()).toContain('/b" target="_blank" rel="noopener noreferrer">See</a> <a');
  });

  test.each(['ftp://example.org', 'javascript:alert(1)', 'https://', ' '])(
    '“%s” isn’t accepted as an address',
    async (address) => {
      write('<p>See</p>');
      await addLink(address);
      expect(document.activeElement?.getAttribute('aria-label')).toBe('Web address');
      await keys('{Escape}!');
      expect(stored()).toBe('<p>See!</p>');
    },
  );
});

/** Redraws the page while the person is writing, as any change of the plan does. */
function redraw(html = ''): void {
  body().blur();
  document.body.replaceChildren(createRichEditor({ key: 'note:1', html, save: saved }));
}

describe('saving', () => {
  const start = Date.parse('2026-03-04T10:00:00Z');
  // Fake timers, so that slow key presses don't count as a pause.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
  afterEach(() => void vi.useRealTimers());
  const pause = (ms: number) => vi.advanceTimersByTimeAsync(ms);

  test('waits for a pause, and doesn’t save unchanged text', async () => {
    write('<p>a</p>');
    await keys('bc');
    expect(saved).not.toHaveBeenCalled();
    await pause(700);
    expect(saved.mock.calls).toEqual([['<p>abc</p>', 'abc']]);
    await keys('d{Backspace}');
    await pause(700);
    expect(saved).toHaveBeenCalledTimes(1);
  });

  test('doesn’t wait for longer than a few seconds if there is no pause', async () => {
    write('<p>a</p>');
    const clock = vi.spyOn(Date, 'now').mockReturnValue(start);
    for (const second of [0, 1, 2, 3]) {
      clock.mockReturnValue(start + second * 1_000);
      await keys('b');
      await pause(100);
      expect(saved).toHaveBeenCalledTimes(second < 3 ? 0 : 1);
    }
    clock.mockRestore();
  });

  test('happens at once when the editor is left, but not when its toolbar gets the focus', async () => {
    write('<p>a</p>');
    const other = document.createElement('input');
    document.body.append(other);
    await keys('b');
    button('Link').click();
    await pause(20);
    expect(saved).not.toHaveBeenCalled();
    await userEvent.click(other);
    await pause(20);
    expect(saved).toHaveBeenCalledWith('<p>ab</p>', 'ab');
  });

  test('a redraw keeps the text, the caret and the pending save', async () => {
    write('<p>one</p>');
    await keys('{Enter}{Enter}two');
    caretIn('one');
    await keys('{ArrowDown}');
    redraw('<p>one</p>');
    await pause(20);
    await keys('x');
    expect(body().innerHTML).toBe('<p>one</p><p>x</p><p>two</p>');
    await pause(700);
    expect(saved).toHaveBeenLastCalledWith('<p>one</p><p>x</p><p>two</p>', 'one\nx\ntwo');
  });

  test('an editor that is removed saves its text, and the next one with this key doesn’t start with old text', async () => {
    write('<p>a</p>');
    await keys('b');
    document.body.replaceChildren();
    await pause(20);
    expect(saved).toHaveBeenCalledWith('<p>ab</p>', 'ab');
    write('<p>from another device</p>');
    expect(body().textContent).toBe('from another device');
  });
});

describe('the toolbar', () => {
  beforeEach(() => page.viewport(1000, 700));

  const shownTools = () =>
    [...document.querySelectorAll('.rich-tool')].filter((tool) =>
      tool.checkVisibility({ visibilityProperty: true }),
    );
  const shown = () =>
    shownTools().map((tool) => (tool.querySelector('select') ?? tool).getAttribute('aria-label'));

  test('stays on one row, with the other tools behind a button', async () => {
    const editor = write('', { oneLine: true });
    editor.style.width = '240px';
    await vi.waitFor(() => {
      const ends = shownTools().map((tool) => tool.getBoundingClientRect().right);
      expect(ends).toEqual(ends.toSorted((one, other) => one - other));
      expect(ends.at(-1)).toBeLessThanOrEqual(editor.getBoundingClientRect().right);
    });
    // How many tools fit depends on the font.
    expect(shown().slice(0, 3)).toEqual(['Text style', 'Bold', 'Italic']);
    expect(shown().at(-1)).toBe('More formatting');
    await userEvent.click(button('More formatting'));
    expect(shown()).toContain('Divider');
    expect(button('More formatting').ariaExpanded).toBe('true');
  });

  test('is hidden in small boxes, and appears with the focus in large ones', async () => {
    const editor = write('', { toolsWhenLarge: true, alwaysTools: false });
    const block = document.createElement('section');
    block.className = 'dash-block';
    block.style.cssText = 'width: 400px; height: 400px';
    editor.replaceWith(block);
    block.append(editor);
    body().focus();
    await vi.waitFor(() => expect(shown()).toEqual([]));
    block.style.width = '500px';
    await vi.waitFor(() => expect(shown()).toContain('Bold'));
    body().blur();
    expect(shown()).toEqual([]);
  });

  test('leaves a double click on the first visible line of a long text to its words', async () => {
    holdAnimations();
    const editor = write('<p>Bread and milk</p>'.repeat(40), { alwaysTools: false });
    body().blur();
    const view = makeDiv('', editor);
    view.style.cssText = 'height: 200px; overflow: auto;';
    document.body.append(view);
    view.scrollTop = 300;
    await userEvent.dblClick(view, { position: { x: 25, y: 15 }, force: true, delay: 60 });
    expect(getSelection()?.toString()).toBe('Bread');
  });

  test.each([
    ['Text color and highlight', 'Blue'],
    ['Link', 'Add'],
  ])('shows what “%s” opens also in a long text that was scrolled', async (tool, opened) => {
    write('<p>Line</p>'.repeat(100));
    body().lastElementChild?.scrollIntoView();
    press(tool);
    const { x, y } = button(opened).getBoundingClientRect();
    expect(button(opened).contains(document.elementFromPoint(x + 9, y + 9))).toBe(true);
  });

  test('closes what it has opened when the text is left, and leaves no gap', async () => {
    write('<p>a</p>', { alwaysTools: false });
    const { y } = body().getBoundingClientRect();
    await userEvent.click(button('Link'));
    await userEvent.click(button('Text color and highlight'));
    expect(button('Blue').checkVisibility({ visibilityProperty: true })).toBe(true);
    body().blur();
    await vi.waitFor(() => expect(body().getBoundingClientRect().y).toBe(y));
  });

  test('is above the text, with signs for its tools, or icons if it is compact', () => {
    const editor = write();
    const signs = () => ['Bulleted list', 'Checklist', 'Link'].map((name) => button(name).textContent);
    expect([editor.querySelector('.rich-head > *')?.role, editor.lastElementChild]).toEqual([
      'toolbar',
      body(),
    ]);
    expect(signs()).toEqual(['•', '☑', '🔗']);
    editor.remove();
    write('', { compactTools: true });
    expect(signs()).toEqual(['', '', '']);
  });

  test('is a single tab stop, and the arrow keys move within it', async () => {
    write('<p>a</p>');
    select('a');
    await keys('{Shift>}{Tab}{/Shift}{ArrowRight}');
    expect(document.activeElement?.ariaLabel).toBe('Bold');
    await keys('{Enter}');
    expect(stored()).toBe('<p><b>a</b></p>');
  });
});

test('above a list it can be reached with Escape and Shift+Tab, and changes the text that was selected', async () => {
  const text = createRichEditor({ key: 'note:1', html: '<ul><li>Milk</li></ul>', save: () => {} });
  document.body.replaceChildren(makeButton('', null, 'Before'), text);
  text.querySelector<HTMLElement>('.rich-body')?.focus();
  document.getSelection()?.selectAllChildren(text.querySelector('li') ?? text);
  await userEvent.keyboard('{Escape}{Shift>}{Tab}{/Shift}{ArrowRight}{Enter}');
  expect(text.querySelector('b')?.textContent).toBe('Milk');
});

test('a text that was left has no caret, with which Safari would go on typing there, and gets it back with the focus', async () => {
  write('<p>Milk and bread</p>');
  caretIn('Milk');
  const other = makeButton('', () => {}, 'Other');
  document.body.append(other);
  other.focus();
  await vi.waitFor(() => expect(getSelection()?.rangeCount).toBe(0));
  body().focus();
  await keys('y');
  expect(stored()).toBe('<p>Milky and bread</p>');
});

test('on a page, Escape leaves a list, and Tab continues from there in both directions', async () => {
  const text = createRichEditor({
    key: 'note:1',
    html: '<ul><li>Milk</li><li>Eggs</li></ul>',
    save: () => {},
  });
  document.body.replaceChildren(makeButton('', null, 'Before'), text, makeButton('', null, 'After'));
  const reached: unknown[] = [];
  for (const key of ['{Tab}', '{Shift>}{Tab}{/Shift}']) {
    // After a press in the text, browsers would continue from the pressed position.
    await userEvent.click(text.querySelector('li:last-child') ?? text);
    await userEvent.keyboard(`{Tab}{Escape}${key}`);
    if (document.activeElement?.closest('.rich-tools')) await userEvent.keyboard(key);
    reached.push(document.activeElement?.textContent);
  }
  expect(reached).toEqual(['After', 'Before']);
});

test('in a window, Tab wraps around, skips disabled controls, and continues after a text that was left by Escape', async () => {
  const preview = makeDiv('', makeButton('', null, 'Tick'));
  preview.inert = true;
  const text = createRichEditor({ key: 'note:1', html: '<ul><li>Milk</li></ul>', save: () => {} });
  openSideWindow({
    key: 'note',
    draw: () => ({ name: 'Note', panes: [{ id: 'all', label: 'All', body: [text, preview] }] }),
  });
  text.querySelector<HTMLElement>('.rich-body')?.focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.className, 'in a list it indents').toBe('rich-body is-framed');
  await userEvent.keyboard('{Escape}{Tab}');
  const last = document.activeElement;
  await userEvent.keyboard('{Tab}');
  const first = document.activeElement;
  closeSideWindow();
  expect([last?.className, first?.className]).toEqual(['mini-btn sw-done', 'icon-btn sw-x']);
});
