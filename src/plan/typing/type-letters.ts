import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The kinds that a line can name at its start. */
export type PrefixKind = 'task' | 'event' | 'note';

/** Whether a letter at the start of a line names its kind, and which letter does. */
export interface TypeLetters {
  on: boolean;
  letters: Record<PrefixKind, string>;
}

const prefixKinds: readonly PrefixKind[] = ['task', 'event', 'note'];

const defaultLetters: TypeLetters['letters'] = { task: 't', event: 'e', note: 'n' };

/** Words that name the kind of a line; a hyphen in them may be typed as a space. */
export const typeWords: Readonly<Record<PrefixKind, readonly string[]>> = {
  task: ['task', 'todo', 'to-do', 'to do'],
  event: ['event'],
  note: ['note'],
};

/** The letters that name kinds, as the person set them. */
export function readTypeLetters(plan: PlanDocument): TypeLetters {
  const { typeLetters, letters } = plan.settings.smartAdd ?? {};
  const chosen = typeof letters === 'object' && letters ? (letters as Record<string, unknown>) : {};
  const letterOf = (kind: PrefixKind) => {
    const letter = String(chosen[kind] ?? '')
      .trim()
      .toLowerCase();
    return /^[a-z]$/.test(letter) ? letter : defaultLetters[kind];
  };
  return {
    on: typeLetters !== false,
    letters: { task: letterOf('task'), event: letterOf('event'), note: letterOf('note') },
  };
}

// "T.J. birthday", "E.ON bill", and "T." while it may still become one of them, but not "t.call Ann".
const initials = /^\s*(?:[A-Za-z]\.\p{L}?(?:\.|$)|[A-Z]\.\p{Lu}(?!\p{Ll}))/u;

/** The kind that a line names at its start by a letter or, if wanted, by a word; and the line without it. */
export function readTypePrefix(
  plan: PlanDocument,
  text: string,
  withWords = false,
): { kind: PrefixKind; rest: string } | undefined {
  const { on, letters } = readTypeLetters(plan);
  const [, letter, afterLetter = ''] = /^\s*([a-z])(?:\s+|[.:]\s*)(.*)$/is.exec(text) ?? [];
  const lettered =
    on &&
    letter &&
    !initials.test(text) &&
    prefixKinds.find((kind) => letters[kind] === letter.toLowerCase());
  if (lettered) return { kind: lettered, rest: afterLetter };
  if (!withWords) return undefined;

  for (const kind of prefixKinds) {
    const words = typeWords[kind].map((word) => word.replace('-', '[- ]')).join('|');
    const [, rest] = new RegExp(`^(?:${words})[\\s,.:]+(.*)$`, 'is').exec(text.trim()) ?? [];
    if (rest !== undefined) return { kind, rest: rest.trim() };
  }
  return undefined;
}
