const players = new Map<string, HTMLAudioElement>();

/** Plays one of the application's sounds, unless the person has switched sounds off. */
export function playSound(name: 'complete', { sounds }: { sounds?: boolean | undefined }): void {
  if (sounds === false) return;
  let player = players.get(name);
  if (!player) {
    player = new Audio(`/sounds/${name}.mp3`);
    player.preload = 'auto';
    player.volume = 0.5;
    players.set(name, player);
  }
  player.currentTime = 0;
  // Browsers refuse sounds before the first press, and a missing sound is no fault to tell.
  player.play().catch(() => {});
}
