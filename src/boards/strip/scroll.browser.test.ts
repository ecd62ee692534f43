import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { buildElement, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { keepScrollPlaces } from '#shell/layers.ts';
import { renderLaneStrip } from './lane-strip.ts';
import { restoreColumnScroll, saveColumnScroll } from './scroll.ts';
import { renderStripBox } from './strip-box.ts';

const main = document.createElement('main');
main.className = 'main';
Object.assign(main.style, { height: '600px', overflow: 'auto' });
beforeEach(async () => {
  await page.viewport(1000, 700);
  document.body.append(main);
});
afterEach(() => document.body.replaceChildren());

test('columns are as high as the window allows, and keep their scroll positions through a redraw', async () => {
  const lanes = Array.from({ length: 8 }, (_, order) => ({
    id: `ln-${order}`,
    name: `Stage ${order}`,
    order,
  }));
  const store = makeStore({
    lists: [makeList('Home', { lanes })],
    tasks: Array.from({ length: 40 }, (_, order) =>
      makeTask(`Task ${order}`, { listId: 'l-home', laneId: 'ln-6', order }),
    ),
  });
  const draw = () => setChildren(main, renderLaneStrip({ store, board: { kind: 'list', id: 'l-home' } }));
  const part = (selector: string) => main.querySelector(selector) ?? main;
  const box = () => part('.strip-box');
  const body = () => part('[data-column="ln-6"] .bcol-body');
  draw();
  await vi.waitFor(() => expect(body().scrollHeight).toBeGreaterThan(body().clientHeight));
  expect(box().getBoundingClientRect().bottom).toBeLessThanOrEqual(main.getBoundingClientRect().bottom);

  box().scrollLeft = 500;
  body().scrollTop = 300;
  await vi.waitFor(() => expect(saveColumnScroll(main)).toContainEqual({ left: 0, top: 300 }));
  const saved = saveColumnScroll(main);
  draw();
  restoreColumnScroll(main, saved);
  expect(box().scrollLeft).toBe(500);
  box().scrollLeft = 600;
  await vi.waitFor(() => expect(body().scrollTop).toBe(300));
  await new Promise<void>(afterTwoFrames);
  expect(box().scrollLeft, 'what was scrolled on meanwhile stays there').toBe(600);

  Object.assign(main.style, { height: '100px' });
  window.dispatchEvent(new Event('resize'));
  await vi.waitFor(() => expect(body().parentElement?.offsetHeight, 'the minimum height').toBe(240));
  Object.assign(main.style, { height: '600px' });
});

test('a column keeps its scroll position when the frame around its rows is redrawn', async () => {
  const lanes = ['Ideas', 'Doing'].map((name, order) => ({ id: name, name, order }));
  const tasks = Array.from({ length: 30 }, (_, order) =>
    makeTask(`Task ${order}`, { listId: 'l-home', laneId: 'Ideas', order }),
  );
  const store = makeStore({ lists: [makeList('Home', { lanes })], tasks });
  showInParts(main, () => renderLaneStrip({ store, board: { kind: 'list', id: 'l-home' } }));
  const body = () => main.querySelector('[data-column="Ideas"] .bcol-body') ?? main;
  await vi.waitFor(() => expect(body().scrollHeight).toBeGreaterThan(body().clientHeight + 200));
  const first = body();
  first.scrollTop = 200;
  await new Promise<void>(afterTwoFrames);
  for (const name of ['Plans', 'Dreams']) {
    store.renameLane('list', 'l-home', 'Ideas', name);
    drawNow();
    await Promise.resolve();
    expect(body().scrollTop).toBe(200);
  }
  expect(body()).not.toBe(first);
});

test('a page with many columns keeps its scroll position through a redraw', async () => {
  const column = () =>
    buildElement('section', { class: 'bcol' }, buildElement('div', { style: { height: '1500px' } }));
  const draw = () =>
    setChildren(main, makeDiv('strip is-kanban', renderStripBox(Array.from({ length: 20 }, column))));
  const frames = async (count: number) => {
    for (let each = 0; each < count; each++) await new Promise(requestAnimationFrame);
  };
  draw();
  await frames(2);
  main.scrollTop = 800;
  await frames(2);
  const place = keepScrollPlaces(main);
  draw();
  place(main);
  await frames(4);
  expect(main.scrollTop).toBe(800);
});
