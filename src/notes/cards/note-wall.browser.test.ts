import { expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { makeNote } from '#kit/plans.ts';
import { button } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderNoteCard } from './note-card.ts';
import { renderNoteWall } from './note-wall.ts';

test('the cards of a long wall are drawn when they come into view, also after jumping far down', async () => {
  const notes = Array.from({ length: 300 }, (_, index) => index);
  const box = makeDiv(
    '',
    renderNoteWall('long', notes, (index) => makeDiv('', `Note ${index}`)),
  );
  Object.assign(box.style, { height: '400px', overflowY: 'auto' });
  document.body.append(box);
  const drawn = () => box.querySelectorAll('.note-wall-col > div').length;
  expect(drawn()).toBeLessThan(100);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(drawn()).toBeLessThan(200);
  box.scrollTop = box.scrollHeight;
  await expect.poll(drawn).toBe(300);
  box.remove();
});

test('a wall keeps its number of columns when a scrollbar appears, and has fewer columns in less space', async () => {
  const box = makeDiv(
    '',
    renderNoteWall('wall', ['a', 'b', 'c'], (text) => makeDiv('', text)),
  );
  document.body.append(box);
  const columnsAt = async (width: number) => {
    box.style.width = `${width}px`;
    // The wall is notified of its new width in the next frame.
    for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
    return box.querySelectorAll('.note-wall-col').length;
  };
  expect([await columnsAt(400), await columnsAt(714), await columnsAt(699), await columnsAt(650)]).toEqual([
    2, 3, 3, 2,
  ]);
  box.remove();
});

test('the pin of a card is visible before the pointer is there, so that nobody presses it by mistake', () => {
  const store = makeStore({ notes: [makeNote('Shop')] });
  const [note] = store.data.notes;
  if (note) document.body.append(renderNoteCard(store, note));
  expect(getComputedStyle(button('Add a Priority Pin')).color).not.toBe('rgba(0, 0, 0, 0)');
  document.body.replaceChildren();
});

test('a checklist on a card has a box for each item', () => {
  const store = makeStore({ notes: [makeNote('Shop', { body: '[x] Milk\n  [ ] Eggs\n[X] Salt' })] });
  const [note] = store.data.notes;
  const card = note && renderNoteCard(store, note);
  const boxes = [...(card?.querySelectorAll('.note-ref-body [role="img"]') ?? [])];
  expect(boxes.map(({ ariaLabel }) => ariaLabel)).toEqual(['Done', 'To do']);
  expect(card?.textContent).toContain('[X] Salt');
});
