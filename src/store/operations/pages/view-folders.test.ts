import { expect, test } from 'vitest';
import { makeStore } from '#kit/stores.ts';

test('views and their folders are arranged by hand, and the views of a deleted folder stay', () => {
  const store = makeStore();
  const [one, two, three] = ['One', 'Two', 'Three'].map((name) => store.addDashboard(name).id);
  const names = () => store.layouts('dashboard').map(({ name }) => name);
  store.moveDashboard(one ?? '', 2);
  expect(names()).toEqual(['Two', 'One', 'Three']);
  store.moveDashboard(three ?? '', 0);
  expect(names()).toEqual(['Three', 'Two', 'One']);

  const folders = [store.addViewFolder(' Work '), store.addViewFolder()];
  expect(folders.map(({ name, order }) => [name, order])).toEqual([
    ['Work', 0],
    ['New folder', 1],
  ]);
  const work = folders[0]?.id ?? '';
  store.updateViewFolder(work, { open: false });
  store.fileView(two ?? '', work);
  store.fileView(two ?? '', 'vf-gone');
  expect(store.layouts('dashboard')[1]?.folderId).toBe(work);
  expect(store.viewFolders[0]?.open).toBe(true);

  store.deleteViewFolder(work);
  expect(store.layouts('dashboard')[1]?.folderId).toBeNull();
  expect(store.viewFolders).toHaveLength(1);
});
