import { afterEach, expect, test, vi } from 'vitest';
import { saveImage } from '#cloud/image-store.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { buildFace } from '#shell/rail/account-button.ts';
import { renderPictureButtons } from './picture-buttons.ts';

afterEach(() => document.body.replaceChildren());

test('the account shows the chosen picture or otherwise initials, and a removed picture can be restored', async () => {
  const id = await saveImage(new Blob(['a picture'], { type: 'image/gif' }));
  const store = makeStore({ settings: { avatarImageId: id } });
  const face = () => buildFace(store, 'ann.lee@example.org');
  expect(face().dataset.initials).toBe('AL');
  await vi.waitFor(() => expect(face().querySelector('img')?.src).toMatch(/^blob:/));

  document.body.append(renderPictureButtons(store));
  press('Remove');
  expect([store.data.settings.avatarImageId, face().dataset.initials]).toEqual([null, 'AL']);
  press('Undo');
  expect(store.data.settings.avatarImageId).toBe(id);
});
