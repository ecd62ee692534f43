import { afterEach, expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeNote, makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { attachFiles } from './attachments.ts';
import { bindAttachmentDrop, renderAttachmentStrip } from './item-attachments.ts';

afterEach(() => document.body.replaceChildren());

const dot = Uint8Array.from(atob('R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='), (sign) => sign.charCodeAt(0));
const picture = (name: string, content: BlobPart = dot) => new File([content], name, { type: 'image/gif' });
const task = { kind: 'task', id: 't-roof' } as const;
const names = ({ data }: ReturnType<typeof makeStore>) =>
  data.tasks[0]?.attachments?.map(({ name }) => name) ?? [];

test('of several files only pictures and PDFs are attached, and a screenshot gets a name', async () => {
  const store = makeStore({ tasks: [makeTask('Roof')] });
  const heavy = new File([new Uint8Array(5 * 1024 * 1024 + 1)], 'plan.pdf', { type: 'application/pdf' });
  await attachFiles(store, task, [new File(['x'], 'a.txt', { type: 'text/plain' })]);
  expect(toastText()).toBe('Only pictures and PDFs can be attached');
  const huge = picture('film.gif', new Uint8Array(10 * 1024 * 1024 + 1));
  await attachFiles(store, task, [huge, picture('image.png')]);
  expect(toastText()).toContain('couldn’t be saved (10 MB)');
  await attachFiles(store, task, [heavy, picture('tiles.gif')]);
  expect(toastText()).toBe('PDFs over 5 MB can’t be attached');
  expect(names(store)).toEqual(['Screenshot', 'tiles.gif']);
});

test('a removed file returns to its place with Undo, and can still be viewed', async () => {
  const store = makeStore({ tasks: [makeTask('Roof')] });
  document.body.append(followedDiv('', () => [renderAttachmentStrip(store, task)]));
  await attachFiles(store, task, [picture('one.gif'), picture('two.gif')]);
  drawNow();
  press('Remove one.gif');
  expect(names(store)).toEqual(['two.gif']);
  press('Undo');
  expect(names(store)).toEqual(['one.gif', 'two.gif']);
  await expect.poll(() => document.querySelector('img')?.src).toMatch(/^blob:/);
});

test('a picture that is still on its way is not drawn as a broken one', async () => {
  const attachments = [
    {
      id: 'a-1',
      name: 'one.gif',
      type: 'image/gif',
      size: 1,
      imageId: 'im-1-elsewhere',
      addedAt: '2026-03-03T10:00:00Z',
    },
  ];
  const store = makeStore({ tasks: [makeTask('Roof', { attachments })] });
  document.body.append(renderAttachmentStrip(store, task));
  const image = document.querySelector('img') ?? document.body;
  expect([getComputedStyle(image).display, image.nextSibling?.textContent]).toEqual(['none', 'Loading…']);
  await expect.poll(() => document.querySelector('.att-open')?.textContent).toBe('Not on this device');
});

test('a picture that the browser can’t show says so, and can still be downloaded', async () => {
  const store = makeStore({ tasks: [makeTask('Roof')] });
  document.body.append(followedDiv('', () => [renderAttachmentStrip(store, task)]));
  await attachFiles(store, task, [picture('roof.heic', 'of another kind')]);
  drawNow();
  const says = 'This picture can’t be shown here';
  await expect.poll(() => document.querySelector('.att-open')?.textContent).toBe(says);
  press(says);
  await expect.poll(() => document.querySelector('.attachment-stage')?.textContent).toBe(says);
  expect(document.querySelector<HTMLAnchorElement>('[download="roof.heic"]')?.href).toMatch(/^blob:/);
  press('Close');
});

test.each([
  ['cells of a spreadsheet', { 'text/plain': 'Roof\t4800', 'text/html': '<td>Roof</td><td>4800</td>' }, 0],
  ['a picture of a web page', { 'text/html': '<img src="roof.png">' }, 1],
  ['a file', { 'text/plain': 'roof.png' }, 1],
])('pasting %s into a text attaches only what has no words of its own', async (_, copied, attached) => {
  const store = makeStore({ notes: [makeNote('Roof')] });
  const text = document.createElement('textarea');
  document.body.append(text);
  const target = { kind: 'note', id: 'n-roof' } as const;
  bindAttachmentDrop([text], store, target);
  const clipboardData = new DataTransfer();
  for (const [type, words] of Object.entries(copied)) clipboardData.setData(type, words);
  clipboardData.items.add(picture('image.png'));
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  text.dispatchEvent(paste);
  expect(paste.defaultPrevented).toBe(attached > 0);
  await expect.poll(() => store.data.notes[0]?.attachments?.length ?? 0).toBe(attached);
});

test('a file dropped on a note is attached and comes into sight, or it is said that it can’t be', async () => {
  const store = makeStore({ notes: [makeNote('Roof')] });
  const note = { kind: 'note', id: 'n-roof' } as const;
  const text = document.createElement('p');
  text.style.height = '3000px';
  const page = makeDiv(
    '',
    text,
    followedDiv('', () => [renderAttachmentStrip(store, note)]),
  );
  document.body.append(page);
  bindAttachmentDrop([page], store, note);
  const drop = (file: File) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(file);
    page.dispatchEvent(new DragEvent('drop', { bubbles: true, dataTransfer }));
  };
  drop(new File(['x'], 'offer.docx'));
  expect(toastText()).toBe('Only pictures and PDFs can be attached');
  drop(picture('tiles.gif'));
  await expect.poll(() => store.data.notes[0]?.attachments?.length).toBe(1);
  await expect.poll(() => scrollY).toBeGreaterThan(0);
});
