import { expect, test, vi } from 'vitest';
import { playSound } from './sounds.ts';

test('completing a task plays a sound, from the start each time, unless sounds are off', async () => {
  const heard: HTMLMediaElement[] = [];
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (
    this: HTMLMediaElement,
  ) {
    heard.push(this);
  });
  playSound('complete', { sounds: false });
  expect(play).not.toHaveBeenCalled();
  playSound('complete', {});
  playSound('complete', {});
  const [player] = heard;
  expect([heard.length, new Set(heard).size, player?.volume]).toEqual([2, 1, 0.5]);
  await vi.waitFor(() => expect(player?.duration).toBeGreaterThan(0.3));
  play.mockRestore();
});
