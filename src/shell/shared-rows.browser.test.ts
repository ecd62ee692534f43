import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openFrame, rowNames } from '#kit/frame.ts';
import { button, press } from '#kit/screen.ts';
import { framePieces, type IncomingShare, registerFramePieces } from './frame-pieces.ts';

beforeEach(() => page.viewport(1100, 900));

const share = (id: string, board_kind: string, name = ''): IncomingShare => ({ id, board_kind, name });

test('shared items are listed among the person’s own ones as long as the person wants that', () => {
  const incoming = [share('s1', 'list'), share('s2', 'view', 'Trip'), share('s3', 'notebook', 'Recipes')];
  registerFramePieces({ sharing: () => ({ incoming: () => incoming, assignedToMe: () => [] }) });
  onTestFinished(() => {
    delete framePieces.sharing;
  });
  const { shell, store } = openFrame();
  const rowsOf = (name: string) =>
    rowNames(document.querySelector(`section[aria-label="${name}"]`) ?? document);
  const flip = (row: string, item: string) => {
    button(row).dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
    press(item);
  };
  expect(rowsOf('Shared')).toEqual(['Untitled list', 'Trip']);
  flip('Untitled list', 'Appear in Lists');
  expect(rowsOf('Lists').at(-1)).toBe('Untitled list');
  flip('Trip', 'Appear in Views');
  expect(rowsOf('Views').at(-1)).toBe('Trip');
  flip('Untitled list', 'Appear in Lists');
  expect(rowsOf('Lists')).not.toContain('Untitled list');
  expect(store.data.settings.sharedAppear).toEqual({ s2: ['views'] });

  shell.go('notes');
  expect(rowNames(shell.sidebar)).toEqual(['All notes', 'New notebook', 'Recipes']);
  press('Recipes');
  expect([shell.current, shell.mode]).toEqual(['shared', 'notes']);
});

test("a warning says that the device can't save, until a new attempt succeeds", async () => {
  const { store } = openFrame();
  const warning = () => document.querySelector<HTMLElement>('.save-warning');
  expect(warning()).toBeNull();
  Object.assign(store, { saveError: 'The disk is full.', saveErrorAt: undefined });
  drawNow();
  expect(warning()?.textContent).toContain('since a moment ago');
  warning()?.click();
  await expect.poll(warning).toBeNull();
});
