import { answer, Changes, noteRead } from '#foundation/reads.ts';

// The frame around the page follows the person from page to page as it follows the plan: what does not go by where they
// are stays as it stands.

const moves = new Changes();

/** Notes that the person goes to another page, or to the same one again. */
export function noteMove(): void {
  moves.note();
}

/** Has the part that is being drawn be drawn again at every move: for what goes by the page, or by what is in no plan. */
export function followMoves(): void {
  noteRead(moves);
}

/** Asks, at every move anew, for plain data; whoever asks is drawn again only when the answer is another. */
export function askAtMoves<Value>(ask: () => Value): Value {
  return answer(() => {
    followMoves();
    return ask();
  });
}
