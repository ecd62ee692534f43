import { setTimeout as wait } from 'node:timers/promises';
import type { PlanStore } from '#store/plan-store.ts';
import { makeNote } from '../plans.ts';
import type { Engine } from './drivers.ts';
import { Person } from './person.ts';
import { accountWith } from './sit-down.ts';

declare const orvane: { store: PlanStore };

/**
 * Gives the open note another text. In its markup, `|` stands for the caret, or `[` and `]` around what is selected. Runs
 * in the page.
 */
async function begin(marked: string): Promise<void> {
  const text = document.querySelector<HTMLElement>('.rich-body');
  const [note] = orvane.store.data.notes;
  if (!text || !note) throw new Error('No note is open.');
  text.focus();
  // What is written from now on is a step of its own to undo.
  text.dispatchEvent(new Event('pointerdown'));
  const marks = /[|[\]]/g;
  orvane.store.updateNote(note.id, { html: marked.replace(marks, '') });
  await new Promise(requestAnimationFrame);
  // What was there before may have been the same words in several pieces.
  text.normalize();
  const copy = document.createElement('div');
  copy.innerHTML = marked;
  const ends: [Node, number][] = [];
  const walk = (from: Node, to: Node) => {
    let at = 0;
    for (const node of from.childNodes) {
      const words = node.textContent ?? '';
      const isMark = node instanceof Text && words.replace(marks, '') === '';
      const same = isMark ? to : to.childNodes[at];
      if (!same) throw new Error(`The editor shows ${text.innerHTML}`);
      if (node instanceof Text) {
        const found = [...words.matchAll(marks)].map(({ index }, before) => index - before);
        for (const place of found) ends.push([same, isMark ? at : place]);
      } else walk(node, same);
      if (!isMark) at += 1;
    }
  };
  walk(copy, text);
  const [start, end = start] = ends;
  if (start && end) getSelection()?.setBaseAndExtent(...start, ...end);
}

/**
 * What is stored of the text when the tab is about to close. Browsers write some spaces as non-breaking ones, each in its
 * own way. Runs in the page.
 */
function finish(): string | undefined {
  dispatchEvent(new Event('beforeunload'));
  return orvane.store.data.notes[0]?.html?.replaceAll('&nbsp;', ' ');
}

/** Where the caret is on the screen. Runs in the page. */
function caretPoint(): [number, number] {
  const { left = 0, top = 0, height = 0 } = getSelection()?.getRangeAt(0).getBoundingClientRect() ?? {};
  return [Math.round(left), Math.round(top + height / 2)];
}

/** Within this time, browsers take presses at the same place for a double click, whatever was typed between them. */
const doubleClickMs = 500;

/** Somebody with an open note, who writes one text after another in it. */
export class Writer {
  readonly #me: Person;

  private constructor(me: Person) {
    this.#me = me;
  }

  static async sitDown(engine: Engine, site: string): Promise<Writer> {
    const stored = await accountWith({ notes: [makeNote('Draft', { body: 'Text' })] });
    const me = await Person.sitDown(engine, site, { width: 800, height: 600 });
    await me.remember(stored);
    await me.open('/#notes');
    await me.press('.note-card');
    // In the large window, the tools are always visible.
    await me.press('Pop it open');
    await me.find('.is-sheet .rich-body');
    return new Writer(me);
  }

  leave(): Promise<void> {
    return this.#me.leave();
  }

  /**
   * Starts with a text and returns what is stored after some presses: letters, keys such as `{ctrl+b}`, tools such as
   * `(Bold)`, and `(3 clicks)` at the caret.
   */
  async write(start: string, presses: string): Promise<string | undefined> {
    const me = this.#me;
    await me.run(begin, start);
    for (const [, key, tool, letters] of presses.matchAll(/\{(.+?)\}|\((.+?)\)|([^{(]+)/g)) {
      const times = /^(\d) clicks$/.exec(tool ?? '')?.[1];
      if (tool) await wait(doubleClickMs);
      if (letters) await me.type(letters);
      else if (key) await me.keys(key);
      else if (times) await me.press(await me.run(caretPoint), { times: Number(times) });
      else if (tool) await me.press(`[aria-label="${tool}"]`);
      if (tool) await me.rest();
    }
    await me.rest();
    return me.run(finish);
  }
}
