/*
 * Confetti lives in the state of the mountain: a throw adds pieces to it, and each drawn frame
 * moves, paints and finally drops them.
 */
import type { MountainState } from './mountain-state.ts';

const pieces = 60;
const colours = ['#ffb547', '#2a5bd7', '#17a37a', '#e0632f', '#ffffff'];

/** Throws confetti from the flag on the summit. */
export function throwSummitConfetti(state: MountainState, flag: { x: number; y: number }): void {
  for (let piece = 0; piece < pieces; piece++) {
    // Pieces start with up to 3 pixels per frame sideways and 2 to 6 upwards.
    state.confetti.push({
      x: flag.x,
      y: flag.y - 10,
      vx: 6 * (Math.random() - 0.5),
      vy: -2 - 4 * Math.random(),
      r: 180 * Math.random(),
      spin: 20 * (Math.random() - 0.5),
      c: colours[piece % colours.length] ?? '',
    });
  }
}

/** Moves the confetti on and draws it. Pieces that have reached the ground are removed. */
export function drawConfetti(
  context: CanvasRenderingContext2D,
  state: MountainState,
  ground: number,
  frames: number,
): void {
  for (const piece of state.confetti) {
    piece.x += piece.vx * frames;
    piece.y += piece.vy * frames;
    // Gravity: a piece that starts at -4 rises for about 80 frames before it falls.
    piece.vy += 0.05 * frames;
    piece.r += piece.spin * frames;
    context.save();
    context.translate(piece.x, piece.y);
    context.rotate((piece.r * Math.PI) / 180);
    context.fillStyle = piece.c;
    context.fillRect(-3, -1.5, 6, 3);
    context.restore();
  }
  state.confetti = state.confetti.filter(({ y }) => y < ground);
}
