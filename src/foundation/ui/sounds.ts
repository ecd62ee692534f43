const players = new Map<string, HTMLAudioElement>();

/** Plays a sound of the application, unless the person has turned sounds off. */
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
  // Browsers don't allow sounds before the first press. A sound that can't be played isn't worth an error message.
  player.play().catch(() => {});
}
