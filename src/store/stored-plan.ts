import type { IsoTime } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { type PlanChanges, withChanges } from '#plan/sync/plan-changes.ts';

// The device stores the plan as one text. A tab that saves tells which stored text it knows and what it has changed
// since. The changes are applied only if that text is still the stored one.

/** Identifies a stored text: no two saves leave the same mark. */
export type PlanMark = string;

/**
 * The version of the account's plan that the plan on this device is based on. Whatever differs from it was done here
 * since.
 */
export interface PlanOrigin {
  /** The account's revision; 0 for the plan that a device begins with. */
  rev: number;
  /** When that version was written, if this device wrote it. */
  at?: IsoTime;
  /** The last write of each device that is contained in it. */
  writes?: Readonly<Record<string, IsoTime>>;
  /** The mark of the stored text with the same content. */
  mark?: PlanMark;
}

/** What is known of a stored text. */
export interface StoredState {
  mark: PlanMark;
  /** The number of characters. */
  length: number;
  /** Whether the text begins with the seal. Builds from before the seal have stored both without it. */
  isSealed?: boolean;
  /** How many saves came before this one; undefined when that is not known. */
  age?: number;
  /** The name of the plan on this device. */
  planId?: string | undefined;
  /** The build that would find nothing to mend in the plan, and therefore starts without checking it. */
  currentFor?: string;
  /** For each tab whose changes are in the text, the number of its last save. The latest tab comes last. */
  saves: Readonly<Record<string, number>>;
  /** Undefined when an older build has saved the plan. */
  origin?: PlanOrigin | undefined;
  /** Versions that may become the origin: they were sent to the account, which has not answered yet. */
  sent?: readonly PlanOrigin[] | undefined;
  /** Whether the plan has something that the account lacks. */
  isAhead?: boolean | undefined;
}

/** The stored plan; its state is missing when an older build has written it. */
export interface StoredPlan {
  text: string;
  state?: StoredState | undefined;
}

/** A stored plan with its state. */
export interface KnownText extends StoredPlan {
  state: StoredState;
  /** The text of its origin, if that is not stored yet. */
  originText?: string | undefined;
  /** The text of another plan that is replaced and has to be set aside. */
  aside?: string | undefined;
}

/** One save of a tab. */
export interface PlanSave {
  tab: string;
  /** Counts the saves of the tab. */
  number: number;
  /** The name of the plan on this device. */
  planId?: string | undefined;
  /** The mark of the stored text that the tab knows; undefined when it knows of none. */
  base: PlanMark | undefined;
  /** What has changed since that text; undefined when the whole plan replaces another one. */
  changes: PlanChanges | undefined;
  /**
   * The build that has just upgraded the plan and would find nothing to mend in it. It is then stored whole, because an
   * upgrade can change the text without changing what it says.
   */
  currentFor?: string | undefined;
  /** The last saves of tabs that were closed before they could save, and whose changes were taken in. */
  leftOvers?: Readonly<Record<string, number>>;
  /** Whether the plan has something that the account lacks. */
  isAhead?: boolean;
  /** The origin of the plan, if it is not the same as before, and the text of that origin. */
  origin?: PlanOrigin;
  originText?: string | undefined;
  /** Whether the save is useless without that text, for which only the database has room. */
  needsText?: boolean;
}

/** What became of a save. */
export type SaveOutcome =
  | {
      kind: 'saved';
      mark: PlanMark;
      /** Whether it is stored where a browser that is killed loses the last seconds. */
      isForgettable?: boolean;
    }
  /** Another tab has saved since. Nothing was written, and the stored plan has to be taken in first. */
  | ({ kind: 'moved' } & StoredPlan);

/**
 * The answer to a save. "incomplete" asks for the text of the whole plan, when there is nothing to apply the changes
 * to.
 */
export type SaveAnswer = SaveOutcome | { kind: 'incomplete' };

const keptSaves = 50;

/**
 * Begins every text that is stored together with its state, and is ignored when the plan is read. An older build writes
 * the text without it and leaves the old state. So that text is recognised as new, even if it is as long as the one
 * before.
 */
const seal = ' ';

/** Whether a state describes a text. */
export function belongsToText({ length, isSealed }: StoredState, text: string): boolean {
  return length === text.length && (!isSealed || text.startsWith(seal));
}

/** What is known of a stored text, even if an older build has written it. */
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

/** What comes of a save: the answer to the tab and, if anything changes, what has to be stored. */
export interface Saving<Answer> {
  answer: Answer;
  store?: KnownText;
}

const markOf = ({ tab, number }: PlanSave): PlanMark => `${tab}.${number}`;

/** The save that has stored a text; undefined when an older build did. */
export function saveOf(mark: PlanMark): Pick<PlanSave, 'tab' | 'number'> | undefined {
  const [tab, number] = mark.split('.');
  return tab && number ? { tab, number: Number(number) } : undefined;
}

/** Whether one text was made from another, as far as that is known. */
export function wasMadeOf(next: StoredState | undefined, old: StoredPlan): boolean {
  const last = saveOf(stateOf(old).mark);
  return last !== undefined && (next?.saves[last.tab] ?? 0) >= last.number;
}

/**
 * Replaces what was stored with a copy that was kept elsewhere. The old text is set aside, unless the copy was made
 * from it.
 */
export function inPlaceOf(old: StoredPlan | undefined, copy: KnownText): KnownText {
  const next = withOriginOf(old?.state, copy);
  return !old || old.text === next.text || wasMadeOf(next.state, old) ? next : { ...next, aside: old.text };
}

/** Adds the origin to a copy, in case it could not be read when the copy was made. */
export function withOriginOf<Copy extends StoredPlan>(stored: StoredState | undefined, copy: Copy): Copy {
  const { state } = copy;
  if (!state || state.origin || !stored || stored.planId !== state.planId) return copy;
  const { origin, sent, isAhead } = stored;
  return { ...copy, state: { ...state, origin, sent, isAhead: isAhead || state.isAhead } };
}

/**
 * The answer to a save that needs no writing, because another tab has saved since, or because the save is already
 * stored.
 */
function answerAtOnce(stored: StoredPlan | undefined, save: PlanSave): SaveOutcome | undefined {
  if (!stored) return undefined;
  const { mark, planId } = stateOf(stored);
  // A write may have succeeded although the browser said that it failed.
  if (mark === markOf(save)) return { kind: 'saved', mark };
  const isSamePlan = !stored.state || planId === save.planId;
  return isSamePlan && mark !== save.base ? { kind: 'moved', ...stored } : undefined;
}

function saved(stored: StoredPlan | undefined, save: PlanSave, json: string): Saving<SaveOutcome> {
  const { tab, number, planId, currentFor } = save;
  const text = seal + json;
  const known = stored && stateOf(stored);
  const { [tab]: _, ...others } = { ...known?.saves, ...save.leftOvers };
  const saves = Object.fromEntries([...Object.entries(others).slice(1 - keptSaves), [tab, number]]);
  const mark = markOf(save);
  const age = known && { age: (known.age ?? 0) + 1 };
  const size = { length: text.length, isSealed: true };
  const standing = standingAfter(known, save);
  const state = { mark, ...size, ...age, planId, ...(currentFor && { currentFor }), saves, ...standing };
  return { answer: { kind: 'saved', mark }, store: { text, state, originText: save.originText } };
}

/** How a plan relates to the account's plan after a save. */
function standingAfter(
  known: StoredState | undefined,
  save: PlanSave,
): Pick<StoredState, 'origin' | 'sent' | 'isAhead'> {
  const { planId, isAhead = false, origin } = save;
  if (origin) return { origin: isAhead ? origin : { ...origin, mark: markOf(save) }, isAhead };
  if (known?.planId !== planId) return { isAhead };
  return { origin: known?.origin, sent: known?.sent, isAhead: isAhead || known?.isAhead };
}

/** Replaces what was stored with the text of the whole plan. */
export function saveWhole(stored: StoredPlan | undefined, save: PlanSave, text: string): Saving<SaveOutcome> {
  const answer = answerAtOnce(stored, save);
  return answer ? { answer } : saved(stored, save, text);
}

/** A stored text that was read as a plan, so that it need not be read again. */
export interface ReadPlan {
  mark: PlanMark;
  plan: PlanDocument;
}

/**
 * Applies the changes to the stored plan. The answer is "incomplete" when there is no stored plan, or when another one
 * has to replace it.
 */
export function saveChanges(
  stored: StoredPlan | undefined,
  save: PlanSave,
  known?: ReadPlan,
): Saving<SaveAnswer> & { read?: ReadPlan } {
  const answer = answerAtOnce(stored, save);
  if (answer) return { answer };
  if (!stored || !save.changes || save.currentFor || stateOf(stored).mark !== save.base)
    return { answer: { kind: 'incomplete' } };
  const plan = withChanges(known?.mark === save.base ? known.plan : JSON.parse(stored.text), save.changes);
  const saving = saved(stored, save, JSON.stringify(plan));
  const { store } = saving;
  return { ...saving, ...(store && { read: { mark: store.state.mark, plan } }) };
}
