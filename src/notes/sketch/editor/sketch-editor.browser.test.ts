import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#foundation/theme.css';
import { recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { makeNote } from '#kit/plans.ts';
import { drawLine, holdPointer } from '#kit/pointer.ts';
import { button, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import { drawSketchText } from '#notes/sketch/paint.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { textBoxBounds } from '#plan/notes/sketch/bounds.ts';
import { decodeSketchPoints } from '#plan/notes/sketch/points.ts';
import { sketchesOf } from '#plan/notes/sketch/sketches.ts';
import { strokeShape } from '#plan/notes/sketch/stroke-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openSketchEditor, type SketchEditorOptions } from './sketch-editor.ts';
import { freshToolMemory, toolMemory } from './tool-memory.ts';

const noteId = 'n-trip';
let store: PlanStore;

beforeEach(() => {
  Object.assign(toolMemory, freshToolMemory());
  store = makeStore({ notes: [makeNote('Trip')] });
});

afterEach(() => {
  if (isOpen()) press('Save');
  document.body.replaceChildren();
});

const isOpen = () => document.querySelector('.sk-back') !== null;
const sketches = (id = noteId) => sketchesOf(recordById(store.data.notes, id));
const frame = () => new Promise(requestAnimationFrame);

function stage(): Element {
  const found = document.querySelector('.sk-live');
  if (!found) throw new Error('No sketch is open.');
  return found;
}

/** Adds a sketch to the note and opens it. */
function openStored(fields: Partial<Sketch>, options: SketchEditorOptions = {}): void {
  store.updateNote(noteId, { sketches: [makeSketch(fields)] });
  openSketchEditor(store, noteId, { sketchId: 'sk-1', ...options });
}

/** Saves the sketch and returns it. */
function saved(): Sketch | undefined {
  press('Save');
  return sketches()[0];
}

/** Chooses a file as soon as the browser is asked to let somebody choose one. */
function chooseFile(file: File): void {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const chosen = new DataTransfer();
    chosen.items.add(file);
    this.files = chosen.files;
    this.dispatchEvent(new Event('change'));
  });
}

const strokeCount = () => saved()?.strokes.length ?? 0;

const middle = [
  [200, 200, 0.2],
  [240, 210, 0.9],
  [280, 200, 0.4],
] as const;
const lower = middle.map(([x, y]) => [x, y + 60] as const);

/** The position of the whole sketch on the screen, after it has been painted. */
async function shownSketch(): Promise<DOMRect> {
  const whole = await vi.waitUntil(() => document.querySelector<HTMLElement>('.is-whole[style]'));
  await frame();
  return whole.getBoundingClientRect();
}

/** Returns a function that converts a position in the sketch to one on the stage. */
async function placesOfSketch(): Promise<(x: number, y: number) => [number, number]> {
  const box = await shownSketch();
  const { left, top } = stage().getBoundingClientRect();
  return (x, y) => [box.left - left + (x * box.width) / 1200, box.top - top + (y * box.height) / 1600];
}

describe('pointers', () => {
  test('a pen records its pressure, and fingers then only move the page', async () => {
    openSketchEditor(store, noteId);
    drawLine(stage(), 'pen', middle);
    const before = await shownSketch();
    drawLine(stage(), 'touch', lower, { width: 90 });
    expect((await shownSketch()).x).toBe(before.x);
    drawLine(stage(), 'touch', lower);
    expect((await shownSketch()).x).toBeCloseTo(before.x + 80, 0);
    const { strokes = [] } = saved() ?? {};
    expect(strokes).toHaveLength(1);
    expect(decodeSketchPoints(strokes[0]?.p).map(({ pressure }) => pressure)).toEqual([20, 90, 40]);
  });

  test('without a pen, one finger draws, and two fingers move the page', () => {
    openSketchEditor(store, noteId);
    drawLine(stage(), 'touch', middle);
    const first = holdPointer(stage(), 'touch', lower, { id: 1 });
    const second = holdPointer(stage(), 'touch', middle, { id: 2 });
    first.lift();
    second.lift();
    expect(strokeCount()).toBe(1);
  });

  test('the wheel with Ctrl and two fingers on a trackpad zoom, unless the page is locked', async () => {
    openStored({ strokes: [] });
    const before = await shownSketch();
    const at = { clientX: before.x, clientY: before.y, bubbles: true, cancelable: true };
    const pinch = (type: string, scale: number) =>
      stage().dispatchEvent(Object.assign(new MouseEvent(type, at), { scale }));
    const turn = (deltaY: number) =>
      stage().dispatchEvent(new WheelEvent('wheel', { ...at, deltaY, ctrlKey: true }));

    turn(-20);
    pinch('gesturestart', 1);
    for (const scale of [1.1, 1.2]) expect(pinch('gesturechange', scale)).toBe(false);
    const after = await shownSketch();
    expect(after.width / before.width).toBeCloseTo(1.2 * Math.exp(0.2), 2);
    toolMemory.isLocked = true;
    pinch('gesturechange', 2);
    turn(-30);
    expect((await shownSketch()).width).toBe(after.width);
  });

  test('a pen draws even if the hand that holds it has touched the screen first', () => {
    openSketchEditor(store, noteId);
    const palm = holdPointer(stage(), 'touch', lower, { id: 1 });
    drawLine(stage(), 'pen', middle, { id: 2 });
    palm.move([300, 300]);
    palm.lift();
    expect(strokeCount()).toBe(1);
  });

  test('a touch below the paper draws nothing, and adds no page', async () => {
    openStored({ strokes: [] });
    const placeOn = await placesOfSketch();
    drawLine(stage(), 'touch', [placeOn(300, 1620)]);
    expect(button('Undo (Ctrl+Z)')).toHaveProperty('disabled', true);
    drawLine(stage(), 'touch', [placeOn(300, 1620), placeOn(300, 800)]);
    expect(strokeCount()).toBe(1);
  });

  test('the button of a pen switches between drawing and erasing during a stroke', () => {
    openStored({ strokes: [] });
    const pen = holdPointer(stage(), 'pen', [...middle, [320, 200]]);
    pen.turn(2, [320, 200]);
    pen.turn(2, [200, 200]);
    pen.turn(1, [200, 300]);
    pen.move([240, 300], [280, 300]);
    pen.lift();
    const { strokes = [] } = saved() ?? {};
    expect(strokes).toHaveLength(1);
  });
});

test('undo reverts one stroke or action, and redo restores it', () => {
  openSketchEditor(store, noteId);
  drawLine(stage(), 'pen', middle);
  drawLine(stage(), 'pen', lower);
  press('Eraser (whole lines)');
  // Both actions are one step each.
  drawLine(stage(), 'pen', [
    [240, 190],
    [240, 280],
  ]);
  pressKey('z', { ctrlKey: true });
  pressKey('z', { ctrlKey: true });
  pressKey('y', { ctrlKey: true });
  pressKey('z', { ctrlKey: true });
  expect(strokeCount()).toBe(1);
});

test('a closed stroke becomes a clean shape if the pen is held still, and keeps its corners', async () => {
  const held = async (places: readonly (readonly [number, number])[]) => {
    openSketchEditor(store, noteId);
    const pen = holdPointer(stage(), 'pen', places);
    await new Promise((resolve) => setTimeout(resolve, 700));
    pen.lift();
    press('Save');
    const [stroke = makeStroke([])] = sketches().at(-1)?.strokes ?? [];
    return { stroke, points: decodeSketchPoints(stroke.p) };
  };
  const loop = Array.from({ length: 40 }, (_, index) => {
    const angle = (index / 40) * 2 * Math.PI;
    return [250 + 60 * Math.cos(angle), 150 + 55 * Math.sin(angle)] as const;
  });
  const { points } = await held(loop);
  expect(points[0]).toMatchObject({ x: points.at(-1)?.x, y: points.at(-1)?.y });

  const { stroke, points: turns } = await held([
    [200, 100],
    [300, 103],
    [298, 200],
    [200, 197],
    [201, 102],
  ]);
  const { path } = strokeShape(stroke, turns);
  const ink = buildElement('canvas').getContext('2d');
  expect(turns.filter(({ x, y }) => !ink?.isPointInPath(path, x, y))).toEqual([]);
});

test('a full sketch takes no more ink, and an almost full one only as much as fits', () => {
  const long = (count: number) => makeStroke(Array.from({ length: count }, (_, x) => [x % 1000, 50]));
  openStored({ strokes: [long(13_998)] });
  drawLine(stage(), 'pen', [...middle, ...lower]);
  drawLine(stage(), 'pen', middle);
  expect(toastText()).toContain('This sketch is full');
  const { strokes = [] } = saved() ?? {};
  expect(strokes.slice(1).map(({ p }) => decodeSketchPoints(p).length)).toEqual([2]);
});

describe('no drawing is lost', () => {
  const hide = () => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    onTestFinished(() => void vi.restoreAllMocks());
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  };

  test('when the tab is closed while a stroke is drawn, or while text is typed', () => {
    openSketchEditor(store, noteId);
    const pen = holdPointer(stage(), 'pen', middle);
    hide();
    expect(sketches()[0]?.strokes).toHaveLength(1);
    pen.lift();
    press('Text box');
    drawLine(stage(), 'mouse', [[240, 240]]);
    write('Text', 'Hello');
    hide();
    expect(sketches()[0]).toMatchObject({ strokes: [{}], texts: [{ v: 'Hello' }] });
  });

  test('when its note was deleted in the meantime: a new note is created', () => {
    openSketchEditor(store, noteId);
    drawLine(stage(), 'pen', middle);
    store.deleteNote(noteId);
    press('Save');
    const [note] = store.data.notes;
    expect(note?.title).toMatch(/^Sketch \w+ \d+$/);
    expect(sketches(note?.id)).toHaveLength(1);
  });

  test('when a second editor opens', () => {
    openSketchEditor(store, noteId);
    drawLine(stage(), 'pen', middle);
    openSketchEditor(store, noteId);
    expect(document.querySelectorAll('.sk-back')).toHaveLength(1);
    expect(sketches()).toHaveLength(1);
  });

  test('when another device draws on the same sketch, or has a version that this one can’t read', () => {
    const [old, theirs] = [makeStroke([[20, 20]]), makeStroke([[20, 1700]])];
    openStored({ strokes: [old], h: 3200 });
    drawLine(stage(), 'pen', middle);
    const newer = { id: 'sk-newer', layers: [] };
    store.updateNote(noteId, { sketches: [newer, makeSketch({ strokes: [old, theirs], h: 3200 })] });
    press('Save');
    expect(sketches()[0]).toMatchObject({ strokes: [{}, {}, {}], h: 3200 });
    expect(recordById(store.data.notes, noteId)?.sketches?.[0]).toBe(newer);
  });

  test('when it was discarded by mistake', async () => {
    const stroke = makeStroke([[100, 100]]);
    openStored({ strokes: [stroke] });
    drawLine(stage(), 'pen', middle);
    hide();
    press('More: fit the page, Clear, Cancel');
    press('Cancel');
    press('Discard');
    await vi.waitFor(() => expect(isOpen()).toBe(false));
    expect(sketches()[0]?.strokes).toEqual([stroke]);
    press('Undo');
    expect(sketches()[0]?.strokes).toHaveLength(2);
  });
});

test('an unchanged sketch adds no step to undo, and an empty one isn’t saved', () => {
  openStored({ strokes: [makeStroke([[1, 1]])] });
  const step = store.lastUndo;
  press('Save');
  openSketchEditor(store, noteId);
  press('Save');
  expect(store.lastUndo).toBe(step);
  expect(sketches()).toHaveLength(1);
});

test('a new sketch that was saved while it was drawn, and is empty in the end, leaves nothing', () => {
  const drawAndUndo = () => {
    drawLine(stage(), 'pen', middle);
    window.dispatchEvent(new Event('pagehide'));
    pressKey('z', { ctrlKey: true });
    press('Save');
  };
  const done = vi.fn();
  const step = store.lastUndo;
  openSketchEditor(store, undefined, { done });
  drawAndUndo();
  expect(store.data.notes.map(({ title }) => title)).toEqual(['Trip']);
  expect([done.mock.lastCall, store.lastUndo, store.trash]).toEqual([[undefined], step, []]);
  openSketchEditor(store, noteId);
  drawAndUndo();
  expect(recordById(store.data.notes, noteId)).not.toHaveProperty('sketches');
  expect(store.lastUndo).toBe(step);

  // Another device has drawn on it meanwhile.
  openSketchEditor(store, noteId);
  drawLine(stage(), 'pen', middle);
  window.dispatchEvent(new Event('pagehide'));
  const [mine] = sketches();
  const strokes = [...(mine?.strokes ?? []), makeStroke([[20, 20]])];
  store.updateNote(noteId, { sketches: [makeSketch({ ...mine, strokes })] });
  pressKey('z', { ctrlKey: true });
  expect(strokeCount()).toBe(1);
});

test('a draft is passed to its owner: undefined if it is empty, the original if it is cancelled', () => {
  const keep = vi.fn();
  openSketchEditor(store, undefined, { keep });
  press('Save');
  expect(keep).toHaveBeenLastCalledWith(undefined);
  const draft = makeSketch({ strokes: [makeStroke([[1, 1]])] });
  openSketchEditor(store, undefined, { keep, draft });
  press('More: fit the page, Clear, Cancel');
  press('Cancel');
  expect(keep).toHaveBeenLastCalledWith(draft);
});

describe('text boxes', () => {
  const texts = [{ id: 'skt-1', x: 300, y: 300, size: 64, c: '#1f2328', v: 'Milk' }];

  test('are edited in place, and deleted when they are empty, in one step', async () => {
    openStored({ texts });
    const placeOn = await placesOfSketch();
    press('Text box');
    drawLine(stage(), 'mouse', [placeOn(330, 330)]);
    expect(field<HTMLTextAreaElement>('Text').value).toBe('Milk');
    write('Text', 'Bread');
    pressKey('Escape');
    expect(isOpen()).toBe(true);
    drawLine(stage(), 'mouse', [placeOn(330, 330)]);
    write('Text', '  ').blur();
    pressKey('z', { ctrlKey: true });
    expect(saved()?.texts).toMatchObject([{ id: 'skt-1', v: 'Bread' }]);
  });

  test.each(['WEDNESDAY', '一週間の予定を立てる', 'Call Bill, and fill all the little bottles with milk'])(
    'are wide enough to show and find all of their text: %s',
    async (words) => {
      openStored({ texts: texts.map((text) => ({ ...text, size: 28 })) });
      const placeOn = await placesOfSketch();
      press('Text box');
      drawLine(stage(), 'mouse', [placeOn(310, 310)]);
      const { scrollWidth, clientWidth } = write('Text', words);
      expect(scrollWidth).toBeLessThanOrEqual(clientWidth);
      pressKey('Escape');
      const [text] = saved()?.texts ?? [];
      if (!text) throw new Error('no text');
      const { w } = textBoxBounds(text);
      const surface = buildElement('canvas', { width: 4000, height: 100 }).getContext('2d');
      if (!surface) throw new Error('no canvas');
      drawSketchText(surface, { ...text, x: 0, y: 0 }, undefined);
      const hasInk = (from: number, to: number) =>
        surface.getImageData(from, 0, to - from, 100).data.some((value) => value > 0);
      expect([hasInk(w - text.size / 2, w), hasInk(w + 2, 4000)]).toEqual([true, false]);
    },
  );

  test.each([
    ['in the middle of a line', 700, 400],
    ['beside the paper', 1250, -30],
  ])('stay on the paper when somebody begins %s', async (_, x, y) => {
    openStored({ strokes: [] });
    const placeOn = await placesOfSketch();
    press('Text box');
    drawLine(stage(), 'mouse', [placeOn(x, y)]);
    const words = 'Bring the tent, the cards and a loooooooooooooooooooooooooooooooong rope';
    const { scrollHeight, clientHeight } = write('Text', words);
    expect(scrollHeight).toBeLessThanOrEqual(clientHeight);
    pressKey('Escape');
    const [text] = saved()?.texts ?? [];
    if (!text) throw new Error('no text');
    expect(text.v.replace(/\s/g, '')).toBe(words.replace(/\s/g, ''));
    const { y: top, w } = textBoxBounds(text);
    expect([text.x + w <= 1200, top >= 0]).toEqual([true, true]);
  });

  test('can be created by keyboard alone, one below the other', async () => {
    openSketchEditor(store, noteId);
    press('Text box');
    button('Text box').focus();
    await userEvent.keyboard('Milk{Escape}');
    expect(document.activeElement?.ariaLabel).toBe('Text box');
    await userEvent.keyboard('Eggs{Escape}{Escape}');
    const [milk, eggs] = sketches()[0]?.texts ?? [];
    expect([milk?.v, eggs?.v]).toEqual(['Milk', 'Eggs']);
    expect(eggs?.y).toBeGreaterThan(milk?.y ?? Number.POSITIVE_INFINITY);
  });

  test('can’t be longer than what is saved', () => {
    openSketchEditor(store, noteId);
    press('Text box');
    drawLine(stage(), 'mouse', [[240, 240]]);
    expect(field<HTMLTextAreaElement>('Text').maxLength).toBe(2000);
    pressKey('Escape');
  });
});

describe('the lasso', () => {
  const parts: Partial<Sketch> = {
    strokes: [
      makeStroke([
        [300, 300],
        [400, 300],
      ]),
      makeStroke([
        [300, 1400],
        [400, 1400],
      ]),
    ],
    imgs: [{ id: 'ski-1', imageId: 'im-1', x: 300, y: 340, w: 100, h: 10 }],
  };

  async function pickUpper(): Promise<Awaited<ReturnType<typeof placesOfSketch>>> {
    openStored(parts);
    const placeOn = await placesOfSketch();
    press('Lasso: pick, move, size, copy');
    const corners = [
      [250, 250],
      [450, 250],
      [450, 400],
      [250, 400],
    ] as const;
    drawLine(
      stage(),
      'mouse',
      corners.map(([x, y]) => placeOn(x, y)),
    );
    return placeOn;
  }

  test('moves, copies, colours and deletes the selection, as one step each', async () => {
    const placeOn = await pickUpper();
    drawLine(stage(), 'mouse', [placeOn(300, 290), placeOn(300, 390), placeOn(400, 390)]);
    press('Blue');
    pressKey('c', { ctrlKey: true });
    pressKey('v', { ctrlKey: true });
    pressKey('Delete');
    pressKey('z', { ctrlKey: true });
    const { strokes = [], imgs = [] } = saved() ?? {};
    expect(strokes.map(({ c }) => c)).toEqual(['#2563eb', '#1f2328', '#2563eb']);
    const [moved] = decodeSketchPoints(strokes[0]?.p);
    expect(moved?.x).toBeCloseTo(400, -1);
    expect(moved?.y).toBeCloseTo(400, -1);
    expect(imgs).toHaveLength(2);
  });

  test('can paste several times at the same place of the toolbar', async () => {
    await pickUpper();
    press('Copy (Ctrl+C)');
    press('Delete (Del)');
    const placeOfPaste = () => button('Paste (Ctrl+V)').getBoundingClientRect().x;
    const before = placeOfPaste();
    press('Paste (Ctrl+V)');
    expect(placeOfPaste()).toBe(before);
  });

  test('doesn’t make pictures smaller than what can be loaded again', async () => {
    const placeOn = await pickUpper();
    drawLine(stage(), 'mouse', [placeOn(402, 350), placeOn(310, 350)]);
    expect(saved()?.imgs).toMatchObject([{ h: 4 }]);
  });
});

test('a new picture is half as large as a page, and is kept even if the editor closes immediately', async () => {
  openStored({});
  const { canvas } = new OffscreenCanvas(20, 10).getContext('2d') ?? {};
  const image = await canvas?.convertToBlob();
  if (image) chooseFile(new File([image], 'roof.png', { type: image.type }));
  press('Image: put pictures on the page');
  press('+ Add picture');
  press('Save');
  await vi.waitFor(() => expect(sketches()[0]?.imgs).toMatchObject([{ w: 600, h: 300 }]));
});

test('a new picture that the browser can’t show is told to be one', async () => {
  openStored({});
  chooseFile(new File(['damaged'], 'roof.heic', { type: 'image/heic' }));
  press('Image: put pictures on the page');
  press('+ Add picture');
  await vi.waitFor(() => expect(toastText()).toBe('This picture can’t be shown here'));
  press('Save');
  await vi.waitFor(() => expect(sketches()[0]?.imgs).toHaveLength(1));
});

test('a picture goes behind and in front of the others, and no step is left where it already was', async () => {
  const box = { x: 300, y: 300, w: 200, h: 200 };
  openStored({
    imgs: [
      { id: 'ski-low', imageId: 'im-1', ...box },
      { id: 'ski-high', imageId: 'im-2', ...box },
    ],
  });
  const placeOn = await placesOfSketch();
  press('Image: put pictures on the page');
  drawLine(stage(), 'mouse', [placeOn(400, 400)]);
  press('Front');
  press('Back');
  press('Back');
  const order = () => sketches()[0]?.imgs?.map(({ id, front }) => (front ? `${id}, front` : id));
  await vi.waitFor(() => expect(order()).toEqual(['ski-high', 'ski-low']));
  pressKey('z', { ctrlKey: true });
  press('Save');
  expect(order()).toEqual(['ski-low', 'ski-high, front']);
});

test('pages can be added, are only turned if the drawing fits, and their format is used for the next sketch', () => {
  openStored({ strokes: [makeStroke([[100, 1700]])], h: 3200 });
  press('Page: portrait, landscape or fill screen; which way pages go; lines; paper');
  press('→ Right');
  expect(toastText()).toContain('runs past one page down');
  press('Dots');
  press('Dark');
  pressKey('Escape');
  expect(saved()).toMatchObject({ h: 3200, bg: 'dots', paper: 'dark' });
  openSketchEditor(store, noteId);
  drawLine(stage(), 'pen', middle);
  press('Save');
  expect(sketches()[1]).toMatchObject({ bg: 'dots', paper: 'dark' });
});

test('the page stays in the middle when the device is turned', async () => {
  const { innerWidth, innerHeight } = window;
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  await page.viewport(390, 844);
  openSketchEditor(store, noteId);
  for (const [width, height] of [
    [390, 844],
    [844, 390],
  ] as const) {
    await page.viewport(width, height);
    await vi.waitFor(async () => {
      const [sheet, place] = [await shownSketch(), stage().getBoundingClientRect()];
      expect(sheet.height).toBeLessThan(place.height);
      expect(sheet.x + sheet.width / 2).toBeCloseTo(place.x + place.width / 2, 0);
      expect(sheet.y + sheet.height / 2).toBeCloseTo(place.y + place.height / 2, 0);
    });
  }
});

test('the press that closes a menu doesn’t draw', async () => {
  openSketchEditor(store, noteId);
  press('More: fit the page, Clear, Cancel');
  drawLine(stage(), 'pen', middle);
  expect(button('Undo (Ctrl+Z)')).toHaveProperty('disabled', true);
  await vi.waitFor(() => {
    drawLine(stage(), 'pen', middle);
    expect(button('Undo (Ctrl+Z)')).toHaveProperty('disabled', false);
  });
});
