import '#foundation/theme.css';
import '#foundation/ui/double-click.ts';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { recordById } from '#foundation/records.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { makePillar, makeVision } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { button, choose, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import { renderVisionCard } from './vision-card.ts';
import { addVisionAndEdit, closeVisionEditor, openVisionEditor } from './vision-editor.ts';

afterEach(() => {
  closeVisionEditor();
  document.body.replaceChildren();
});

const pillars = [makePillar('Home'), makePillar('Work')];
/** A picture with one colour and the given size. */
const picture = (colour: string, width = 3, height = 2) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="9" height="9" fill="${colour}"/></svg>`,
  )}`;
const [red, green, blue] = [{ url: picture('red') }, { url: picture('green') }, { url: picture('blue') }];

function openVision(fields: Partial<PillarVision> = {}) {
  const store = makeStore({ pillars, pillarVisions: [makeVision('Table', fields)] });
  openVisionEditor(store, 'pv-table');
  return { store, vision: () => recordById(store.data.pillarVisions, 'pv-table') };
}

const isOpen = () => document.querySelector('[role="dialog"]') !== null;
const pressBeside = async () => {
  await userEvent.click(document.body, { position: { x: 3, y: 3 } });
};

// On a phone, the window covers everything, so there is no place to press beside it.
beforeEach(() => page.viewport(1280, 800));

test.each([
  ['×, with nothing in it', '', () => press('Close'), 0, undefined],
  ['×', 'Garden', () => press('Close'), 0, 'Discarded'],
  ['a press beside it, with nothing in it', '', pressBeside, 0, undefined],
  ['a press beside it', 'Garden', pressBeside, 1, undefined],
  ['Save, with nothing in it', '', () => press('Save'), 1, undefined],
])('a new vision that is left by %s', async (_way, title, leave, kept, toast) => {
  const store = makeStore({ pillars });
  addVisionAndEdit(store, 'p-home');
  expect(document.activeElement).toBe(field('Title'));
  if (title) write('Title', title);
  await leave();
  expect([isOpen(), store.data.pillarVisions.length, toastText(), store.trash.length]).toEqual([
    false,
    kept,
    toast,
    0,
  ]);
  if (!toast) return;
  press('Undo');
  expect(store.data.pillarVisions.map((vision) => vision.title)).toEqual([title]);
});

test('typed text is saved before any other change, and when the window closes', () => {
  const { vision } = openVision();
  write('Title', ' Long dinners ');
  choose('Show title', 'No');
  expect(vision()).toMatchObject({ title: 'Long dinners', showTitle: false });
  write('Description', 'Nobody in a hurry');
  press('Save');
  expect(vision()?.description).toBe('Nobody in a hurry');
});

test('a deleted vision goes to the trash, and can be restored from the toast', async () => {
  const { store, vision } = openVision();
  press('Delete');
  expect([isOpen(), vision()]).toEqual([false, undefined]);
  await expect.poll(() => store.trash.length).toBe(1);
  press('Undo');
  expect(vision()?.title).toBe('Table');
});

const shownPhoto = () => document.querySelector<HTMLImageElement>('.vision-face.is-big img')?.src;

test('the photo buttons go around in a circle, and the first photo is the main one', async () => {
  const { vision } = openVision({
    photo: red ?? null,
    photos: [green, red, blue].filter((photo) => !!photo),
  });
  press('Previous photo');
  expect(shownPhoto()).toBe(blue?.url);

  const last = button('Photo 3. Drag to reorder.');
  const first = button('Photo 1, main photo. Drag to reorder.');
  const way = first.getBoundingClientRect().left - last.getBoundingClientRect().left;
  holdPointer(last, 'mouse', [[30, 20]]).lift();
  expect(vision()?.photo).toBe(red);
  const held = holdPointer(last, 'mouse', [
    [30, 20],
    [20, 20],
  ]);
  // The thumbnail follows the pointer. Places are measured from its corner.
  held.move([way + 30, 20], [0, 20]);
  held.lift();
  expect(vision()?.photos?.map(({ url }) => url)).toEqual([blue?.url, red?.url, green?.url]);
  expect([vision()?.photo, shownPhoto()]).toEqual([blue, blue?.url]);

  button('Photo 1, main photo. Drag to reorder.').focus();
  pressKey('ArrowRight', { altKey: true });
  expect(vision()?.photo).toEqual(red);
});

test('removing and moving a photo leaves those alone that have come while something was written', async () => {
  const { store, vision } = openVision({ photo: red, photos: [red, green] });
  const comes = async (...photos: (typeof red)[]) => {
    write('Description', 'Everyone at one table');
    store.updatePillarVision('pv-table', { photo: photos[0], photos });
    await Promise.resolve();
  };
  await comes(blue, red, green);
  press('Remove this photo');
  expect(vision()).toMatchObject({ photo: blue, photos: [blue, green] });
  await comes(blue, green, red);
  button('Photo 2. Drag to reorder.').focus();
  pressKey('ArrowLeft', { altKey: true });
  expect(vision()).toMatchObject({ photo: green, photos: [green, blue, red] });
});

test('a double click removes only the photo that was shown, which can be brought back', async () => {
  const { vision } = openVision({ photo: red, photos: [red, green, blue] });
  await userEvent.dblClick(button('Next photo'));
  expect(shownPhoto()).toBe(blue?.url);
  await userEvent.dblClick(button('Remove this photo'));
  expect(vision()?.photos).toEqual([red, green]);
  press('Undo');
  expect(vision()?.photos).toEqual([red, green, blue]);
});

test('a vision without photos can have an icon', () => {
  const { vision } = openVision({ photo: red ?? null });
  press('Remove this photo');
  expect(vision()).toMatchObject({ photo: null, photos: [] });
  expect(document.body.textContent).toContain('No picture');
  press('Use an icon');
  press('seedling garden growth');
  closeVisionEditor();
  expect(vision()?.glyph).toBe('🌱');
});

test.each([
  [{ description: 'Everyone' }, 'TableEveryone'],
  [{ showTitle: false, showDescription: false, description: 'Everyone' }, 'Table'],
  [{ title: '' }, 'Vision'],
  [{ title: '', photo: red }, ''],
] as [Partial<PillarVision>, string][])('the card of a vision with %j reads “%s”', (fields, text) => {
  const store = makeStore({ pillars, pillarVisions: [makeVision('Table', fields)] });
  const [vision] = store.data.pillarVisions;
  if (vision) document.body.append(renderVisionCard(store, vision));
  expect(document.body.textContent).toBe(text);
});

test('a card has the shape of its photo within limits, and gets higher with its text', async () => {
  const visions = [picture('white', 40, 10), picture('white', 10, 40), picture('white', 12, 10)].map(
    (url, at) => makeVision(`Table ${at}`, { photo: { url }, order: at }),
  );
  const store = makeStore({ pillars, pillarVisions: visions });
  const cards = store.data.pillarVisions.map((vision) => renderVisionCard(store, vision));
  for (const card of cards) card.style.width = '400px';
  document.body.append(...cards);
  await expect.poll(() => cards.map(({ offsetHeight }) => offsetHeight)).toEqual([250, 500, 333]);

  const [wide] = visions;
  const fields = { title: 'Everyone at one table '.repeat(20), photo: wide?.photo ?? null };
  const wordy = renderVisionCard(store, makeVision('Wordy', fields));
  wordy.style.width = '400px';
  document.body.append(wordy);
  const words = wordy.querySelector<HTMLElement>('.vision-text');
  expect(wordy.offsetHeight).toBeGreaterThan(300);
  expect(words?.offsetTop).toBe(0);
});

test('discarding a new vision returns the focus to the button that created it', async () => {
  const store = makeStore({ pillars: [makePillar('Home')] });
  const main = document.createElement('main');
  document.body.append(main);
  effect(main, () => {
    const { length } = store.data.pillarVisions;
    main.replaceChildren(
      makeButton('', () => addVisionAndEdit(store, 'p-home'), '+ Vision'),
      `${length}`,
    );
  });
  button('+ Vision').focus();
  press('+ Vision');
  pressKey('Escape');
  pressKey('Escape');
  await expect.poll(() => document.activeElement).toBe(button('+ Vision'));
});

test('a vision that was deleted elsewhere while somebody was writing in it is back, but not one that they delete', async () => {
  const { store, vision } = openVision();
  write('Description', 'Long');
  await expect.poll(() => vision()?.description).toBe('Long');
  store.deletePillarVision('pv-table');
  await new Promise((done) => setTimeout(done));
  write('Description', 'Long, of oak');
  press('Save');
  expect([isOpen(), vision()?.description]).toEqual([false, 'Long, of oak']);

  openVisionEditor(store, 'pv-table');
  write('Description', 'Round');
  press('Delete');
  expect(vision()).toBeUndefined();
});
