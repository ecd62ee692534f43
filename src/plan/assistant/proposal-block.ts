/** An answer of the Assistant, split into its text and what it offers. */
export interface SplitAnswer {
  text: string;
  /** The proposals as they came, without any check. */
  raw: readonly unknown[];
}

const opening = '<<<ORVANE';
const closing = 'ORVANE>>>';
const mostOffered = 200;
const none: readonly unknown[] = [];

function offeredIn(json: string): readonly unknown[] {
  try {
    const block: unknown = JSON.parse(json.trim());
    const { propose } = (block ?? {}) as { propose?: unknown };
    return Array.isArray(propose) ? propose.slice(0, mostOffered) : none;
  } catch {
    return none;
  }
}

function splitUncached(body: string): SplitAnswer {
  // In older answers, the marks of the block have the name that the application had then.
  const answer = body.replace('<<<VINDLE', opening).replace('VINDLE>>>', closing);
  const start = answer.indexOf(opening);
  if (start < 0) return { text: body, raw: none };
  const before = answer.slice(0, start);
  const end = answer.indexOf(closing, start);
  if (end < 0) return { text: before.trim(), raw: none };
  return {
    text: (before + answer.slice(end + closing.length)).trim(),
    raw: offeredIn(answer.slice(start + opening.length, end)),
  };
}

/** Answers that were already split, because a conversation is drawn again and again. */
const known = new Map<string, SplitAnswer>();
const mostKnown = 1000;

/**
 * Splits an answer into its text and the proposals that it may contain. The same answer always gives the same proposal
 * objects.
 */
export function splitProposals(body: string): SplitAnswer {
  const split = known.get(body) ?? splitUncached(body);
  if (split.raw === none || known.has(body)) return split;
  known.set(body, split);
  const [oldest] = known.keys();
  if (oldest !== undefined && known.size > mostKnown) known.delete(oldest);
  return split;
}

/** The part of an answer that can be shown while the rest is still arriving. Its proposals are not meant to be read. */
export function visibleStreamText(partial: string): string {
  const [text = ''] = partial.replace('<<<VINDLE', opening).split(opening, 1);
  // The opening mark itself may not have arrived completely.
  const lengths = Array.from({ length: opening.length - 1 }, (_, index) => opening.length - 1 - index);
  const begun = lengths.find((length) => text.endsWith(opening.slice(0, length))) ?? 0;
  return text.slice(0, text.length - begun).trim();
}
