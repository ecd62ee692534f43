import type { SharedText } from '#plan/document/history-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { htmlToPlainText } from '#plan/notes/markup.ts';
import { mergeWritten, textFields, textIn } from './merge-texts.ts';
import type { Fields } from './merge-values.ts';

// What others write on a share reaches each device of the owner by itself, and again with the plan of the other ones.
// So these words are merged from the text of the share that both sides have gone on from, and not from the last plan
// that they had in common.

type Copy = Readonly<Fields>;

/** The texts of a share from which a record has gone on; none if an earlier build has since taken in newer ones. */
export function textsOn(
  share: string,
  copy: Pick<Task, 'sharedTexts' | 'sharedSeen'> | undefined,
): readonly SharedText[] {
  const texts = copy?.sharedTexts?.[share] ?? [];
  const seen = copy?.sharedSeen?.[share] ?? 0;
  return texts[0] && texts[0].rev >= seen ? texts : [];
}

/** Which of the texts that a record has gone on from is the latest that a state of the share contains. */
export function textBelow(texts: readonly SharedText[], write?: string | null): SharedText | undefined {
  return texts.find((text) => (text.write ?? null) === (write ?? null));
}

/** What the merge of two copies of a record has gone on from. What one has taken in decides on what was sent before. */
export function mergeSharedTexts(one: readonly SharedText[], other: readonly SharedText[]): SharedText[] {
  const [[first, ...sent], [second, ...others]] = [one, other];
  const known = first && second && first.rev < second.rev ? second : (first ?? second);
  if (!known) return [];
  const names = new Set(sent.map(({ write }) => write));
  const both = [...sent, ...others.filter(({ write }) => !names.has(write))];
  return [known, ...both.filter(({ rev }) => rev > known.rev)];
}

/** A text of a share in the fields of a record. */
export const fieldsOf = ({ note, body = '', html }: SharedText): Fields =>
  note === undefined ? { body: html === undefined ? body : htmlToPlainText(html), html } : { note };

/**
 * The texts from which two copies of a shared record have gone on, if both have taken in what others wrote on the share
 * since `before`. Undefined if the texts of `before` are still the latest that both had.
 */
export function textsBefore(before: Copy, one: Copy, other: Copy): Copy | undefined {
  for (const share of Object.keys(one.sharedTexts ?? {})) {
    const [texts, others] = [textsOn(share, one), textsOn(share, other)];
    const [[mine], [theirs]] = [texts, others];
    if (!mine || !theirs) continue;
    const old = textsOn(share, before);
    const earlier = mine.rev < theirs.rev ? mine : theirs;
    // One of them has come back from a device with an older version.
    if (earlier.rev < (old[0]?.rev ?? 0)) return { ...fieldsOf(earlier), isOlder: true };
    // The first text of a record comes from the plan itself.
    if (earlier.rev > (old[0]?.rev ?? 1)) return withUnshared(earlier, old, before);
  }
  return undefined;
}

/** A text of a share, together with what the plan contained `before` that was not on the share yet. */
function withUnshared(text: SharedText, old: readonly SharedText[], before: Copy): Copy {
  const shared = fieldsOf(text);
  const below = textBelow(old, text.write);
  // Whatever the owner writes there is in the plan first. So a write that the earlier plan lacks contains its words.
  if (!below && text.write) return shared;
  const was = below ? fieldsOf(below) : {};
  const fields = Object.keys(textFields).filter((field) => field in shared);
  return Object.fromEntries(
    fields.map((field) => {
      const [from, own, now] = [textIn(was, field), textIn(before, field), textIn(shared, field)];
      return [field, own === from ? now : now === from ? own : (mergeWritten(field, from, own, now) ?? now)];
    }),
  );
}
