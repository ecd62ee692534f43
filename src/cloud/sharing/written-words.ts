import type { UnsentChange } from './unsent-changes.ts';

/** The text that the person has typed in a change to a shared task or note. */
export function wordsIn({ change, added }: Pick<UnsentChange, 'change' | 'added'>): string {
  const { title, note, body }: Record<string, unknown> = { ...added?.data, ...change.data };
  return [title, note, body].filter((text) => typeof text === 'string' && text.trim()).join('\n');
}
