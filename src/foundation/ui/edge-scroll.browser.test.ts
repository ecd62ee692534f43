import { expect, test } from 'vitest';
import { edgeScroller, scrollAtEdge } from './edge-scroll.ts';
import { makeDiv } from './element.ts';

test('the page scrolls fast only at the very edge, so that one can aim at what is near it', () => {
  const box = makeDiv('', makeDiv(''));
  Object.assign(box.style, { position: 'fixed', inset: '0 auto auto 0', width: '200px', height: '400px' });
  box.style.overflowY = 'auto';
  if (box.firstElementChild instanceof HTMLElement) box.firstElementChild.style.height = '2000px';
  document.body.append(box);
  const steps = [300, 360, 380, 399].map((y) => {
    const before = box.scrollTop;
    scrollAtEdge({ x: 50, y });
    return box.scrollTop - before;
  });
  box.remove();
  expect(steps).toEqual([0, 1, 5, 18]);
});

test('columns keep scrolling while a finger rests beside them, in the margin of their card or of the page', () => {
  const columns = makeDiv('', makeDiv(''));
  const card = makeDiv('', columns);
  const page = makeDiv('', card);
  Object.assign(card.style, { border: '1px solid', padding: '0 16px' });
  Object.assign(page.style, { position: 'fixed', inset: '0 0 auto', padding: '0 32px' });
  Object.assign(columns.style, { height: '400px', overflowX: 'auto' });
  if (columns.firstElementChild instanceof HTMLElement) {
    Object.assign(columns.firstElementChild.style, { width: '3000px', height: '100%' });
  }
  document.body.append(page);
  columns.scrollLeft = 1000;
  const went = [innerWidth - 3, innerWidth - 46, 46, 3].map((x) => {
    const before = columns.scrollLeft;
    scrollAtEdge({ x, y: 50 });
    return Math.sign(columns.scrollLeft - before);
  });
  page.remove();
  expect(went).toEqual([1, 1, -1, -1]);
});

test('over a bar that stays at the top or bottom, and just below one, the page scrolls as it does at its edge', () => {
  const bar = makeDiv('');
  Object.assign(bar.style, { position: 'sticky', top: '0', height: '150px' });
  const rest = makeDiv('');
  rest.style.height = '5000px';
  const foot = makeDiv('');
  Object.assign(foot.style, { position: 'fixed', inset: 'auto 0 0', height: '120px' });
  document.body.append(bar, rest, foot);
  const steps = [200, 155, 140, 90, innerHeight - 130, innerHeight - 110, innerHeight - 60].map((y) => {
    scrollTo(0, 1000);
    scrollAtEdge({ x: 100, y });
    return scrollY - 1000;
  });
  for (const each of [bar, rest, foot]) each.remove();
  expect(steps).toEqual([0, -2, -6, -18, 0, 6, 18]);
});

test('an item that is picked up near an edge causes no scrolling until it is dragged towards that edge', () => {
  const box = makeDiv('', makeDiv(''));
  Object.assign(box.style, { position: 'fixed', inset: '0 auto auto 0', width: '300px', height: '400px' });
  box.style.overflowX = 'auto';
  if (box.firstElementChild instanceof HTMLElement) {
    Object.assign(box.firstElementChild.style, { width: '3000px', height: '100%' });
  }
  document.body.append(box);
  box.scrollLeft = 1000;
  const scroll = edgeScroller({ x: 30, y: 200 });
  const went = [30, 25, 10, 200, 30].map((x) => {
    const before = box.scrollLeft;
    scroll({ x, y: 200 });
    return Math.sign(box.scrollLeft - before);
  });
  box.remove();
  expect(went).toEqual([0, 0, -1, 0, -1]);
});
