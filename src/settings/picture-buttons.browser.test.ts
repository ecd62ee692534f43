import { afterEach, expect, test } from 'vitest';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderPictureButtons } from './picture-buttons.ts';

afterEach(() => document.body.replaceChildren());

test('a picture that was removed comes back with Undo', () => {
  const store = makeStore({ settings: { avatarImageId: 'im-1' } });
  const draw = () => document.body.prepend(renderPictureButtons(store, draw));
  draw();
  press('Remove');
  expect(store.data.settings.avatarImageId).toBeNull();
  press('Undo');
  expect(store.data.settings.avatarImageId).toBe('im-1');
});
