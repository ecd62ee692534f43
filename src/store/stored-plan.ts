import type { IsoTime } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { type PlanChanges, withChanges } from '#plan/sync/plan-changes.ts';

// The device keeps the plan as one text. Whoever saves tells which stored text it knows and what it has changed since;
// only when that text is still the stored one, the changes go into it.

/** Names a stored text: no two saves leave the same. */
export type PlanMark = string;

/** The account's plan that the one on this device goes on from: whatever differs from it was done here since. */
export interface PlanOrigin {
  /** The account's revision; 0 for the plan that a device begins with. */
  rev: number;
  /** When it was written, if this device did that. */
  at?: IsoTime;
  /** The last write of each device that it goes back to. */
  writes?: Readonly<Record<string, IsoTime>>;
  /** The stored text that is the same. */
  mark?: PlanMark;
}

/** What is known of a stored text. */
export interface StoredState {
  mark: PlanMark;
  /** The number of characters. */
  length: number;
  /** Whether the text begins with the seal; not so where an earlier build has stored both. */
  isSealed?: boolean;
  /** How many saves came before it; none where that is not known. */
  age?: number;
  /** The plan that it is, by the name it has on this device. */
  planId?: string | undefined;
  /** The build that would find nothing to mend in it, so that it starts without looking. */
  currentFor?: string;
  /** The number of the last save of each tab that went into it, the latest tab last. */
  saves: Readonly<Record<string, number>>;
  /** None where an older build has saved the plan. */
  origin?: PlanOrigin | undefined;
  /** What may become the origin: it was sent to the account, and no answer has come. */
  sent?: readonly PlanOrigin[] | undefined;
  /** Whether the plan has something that the account lacks. */
  isAhead?: boolean | undefined;
}

/** The stored plan; one that an older build has written lacks its state. */
export interface StoredPlan {
  text: string;
  state?: StoredState | undefined;
}

/** A stored plan with its state. */
export interface KnownText extends StoredPlan {
  state: StoredState;
  /** The text of its origin, where that is not stored yet. */
  originText?: string | undefined;
  /** Another plan that makes way for it, and is to be set aside. */
  aside?: string | undefined;
}

/** One save of a tab. */
export interface PlanSave {
  tab: string;
  /** Counts the saves of the tab. */
  number: number;
  /** The plan that is saved, by the name it has on this device. */
  planId?: string | undefined;
  /** The stored text that the tab knows; none when it knows of none. */
  base: PlanMark | undefined;
  /** What was changed since; none when the whole plan takes the place of another. */
  changes: PlanChanges | undefined;
  /** The last saves of tabs that ended before they could save, whose changes were taken in. */
  leftOvers?: Readonly<Record<string, number>>;
  /** Whether the plan has something that the account lacks. */
  isAhead?: boolean;
  /** What the plan goes on from, where that is another than before, and the text of that. */
  origin?: PlanOrigin;
  originText?: string | undefined;
  /** Whether the save is of no use without that text, for which only the database has room. */
  needsText?: boolean;
}

/** What became of a save. */
export type SaveOutcome =
  | {
      kind: 'saved';
      mark: PlanMark;
      /** Whether it lies where a browser forgets the last seconds when it is killed. */
      isForgettable?: boolean;
    }
  /** Another tab has saved since. Nothing was written: what is stored has to be taken in first. */
  | ({ kind: 'moved' } & StoredPlan);

/** A save, or the wish for the text of the whole plan: there is nothing to do the changes to. */
export type SaveAnswer = SaveOutcome | { kind: 'incomplete' };

const keptSaves = 50;

/**
 * Begins every text that is stored together with its state, and means nothing to whoever reads the plan. An older build
 * writes without it and leaves the state as it was: so its text is noticed, be it as long as the one before.
 */
const seal = ' ';

/** Whether a state is that of a text. */
export function belongsToText({ length, isSealed }: StoredState, text: string): boolean {
  return length === text.length && (!isSealed || text.startsWith(seal));
}

/** What is known of a stored text, also when an older build has written it. */
export function stateOf({ text, state }: StoredPlan): StoredState {
  if (state && belongsToText(state, text)) return state;
  return { mark: hashOf(text), length: text.length, planId: state?.planId, saves: {} };
}

function hashOf(text: string): string {
  let one = 0x811c9dc5;
  let other = 0x1b873593;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    one = Math.imul(one ^ code, 0x01000193);
    other = Math.imul(other ^ code, 0x5bd1e995) ^ (other >>> 15);
  }
  return [text.length, one >>> 0, other >>> 0].map((part) => part.toString(36)).join('-');
}

/** What a save makes of what is stored: the answer to the tab, and what is stored from then on if that changes. */
export interface Saving<Answer> {
  answer: Answer;
  store?: KnownText;
}

const markOf = ({ tab, number }: PlanSave): PlanMark => `${tab}.${number}`;

/** The save that has left a stored text; none when an older build did. */
export function saveOf(mark: PlanMark): Pick<PlanSave, 'tab' | 'number'> | undefined {
  const [tab, number] = mark.split('.');
  return tab && number ? { tab, number: Number(number) } : undefined;
}

/** Whether a text was made of another, as far as is known of it. */
export function wasMadeOf(next: StoredState | undefined, old: StoredPlan): boolean {
  const last = saveOf(stateOf(old).mark);
  return last !== undefined && (next?.saves[last.tab] ?? 0) >= last.number;
}

/**
 * Puts a copy that was kept elsewhere in the place of what was stored, which is set aside unless the copy was made of
 * it.
 */
export function inPlaceOf(old: StoredPlan | undefined, copy: KnownText): KnownText {
  const next = withOriginOf(old?.state, copy);
  return !old || old.text === next.text || wasMadeOf(next.state, old) ? next : { ...next, aside: old.text };
}

/** A copy with what it goes on from, also where that could not be read when it was made. */
export function withOriginOf<Copy extends StoredPlan>(stored: StoredState | undefined, copy: Copy): Copy {
  const { state } = copy;
  if (!state || state.origin || !stored || stored.planId !== state.planId) return copy;
  const { origin, sent, isAhead } = stored;
  return { ...copy, state: { ...state, origin, sent, isAhead: isAhead || state.isAhead } };
}

/** The answer to a save that needs no writing: another tab has saved since, or the save is stored already. */
function answerAtOnce(stored: StoredPlan | undefined, save: PlanSave): SaveOutcome | undefined {
  if (!stored) return undefined;
  const { mark, planId } = stateOf(stored);
  // A write may have succeeded although the browser said that it failed.
  if (mark === markOf(save)) return { kind: 'saved', mark };
  const isSamePlan = !stored.state || planId === save.planId;
  return isSamePlan && mark !== save.base ? { kind: 'moved', ...stored } : undefined;
}

function saved(stored: StoredPlan | undefined, save: PlanSave, json: string): Saving<SaveOutcome> {
  const { tab, number, planId } = save;
  const text = seal + json;
  const known = stored && stateOf(stored);
  const { [tab]: _, ...others } = { ...known?.saves, ...save.leftOvers };
  const saves = Object.fromEntries([...Object.entries(others).slice(1 - keptSaves), [tab, number]]);
  const mark = markOf(save);
  const age = known && { age: (known.age ?? 0) + 1 };
  const size = { length: text.length, isSealed: true };
  const state = { mark, ...size, ...age, planId, saves, ...standingAfter(known, save) };
  return { answer: { kind: 'saved', mark }, store: { text, state, originText: save.originText } };
}

/** How a plan stands to the account after a save. */
function standingAfter(
  known: StoredState | undefined,
  save: PlanSave,
): Pick<StoredState, 'origin' | 'sent' | 'isAhead'> {
  const { planId, isAhead = false, origin } = save;
  if (origin) return { origin: isAhead ? origin : { ...origin, mark: markOf(save) }, isAhead };
  if (known?.planId !== planId) return { isAhead };
  return { origin: known?.origin, sent: known?.sent, isAhead: isAhead || known?.isAhead };
}

/** Puts the text of the whole plan in the place of what was stored. */
export function saveWhole(stored: StoredPlan | undefined, save: PlanSave, text: string): Saving<SaveOutcome> {
  const answer = answerAtOnce(stored, save);
  return answer ? { answer } : saved(stored, save, text);
}

/** A stored text that was read as a plan, so that it need not be read again. */
export interface ReadPlan {
  mark: PlanMark;
  plan: PlanDocument;
}

/** Does the changes to the stored plan; "incomplete" when it is not there, or another has to take its place. */
export function saveChanges(
  stored: StoredPlan | undefined,
  save: PlanSave,
  known?: ReadPlan,
): Saving<SaveAnswer> & { read?: ReadPlan } {
  const answer = answerAtOnce(stored, save);
  if (answer) return { answer };
  if (!stored || !save.changes || stateOf(stored).mark !== save.base)
    return { answer: { kind: 'incomplete' } };
  const plan = withChanges(known?.mark === save.base ? known.plan : JSON.parse(stored.text), save.changes);
  const saving = saved(stored, save, JSON.stringify(plan));
  const { store } = saving;
  return { ...saving, ...(store && { read: { mark: store.state.mark, plan } }) };
}

/** Does the changes to the stored plan, or puts the whole plan there when that does not do. */
export function saveEither(
  stored: StoredPlan | undefined,
  save: PlanSave,
  whole: () => string,
): Saving<SaveOutcome> {
  const { answer, store } = saveChanges(stored, save);
  return answer.kind === 'incomplete'
    ? saveWhole(stored, save, whole())
    : { answer, ...(store && { store }) };
}
