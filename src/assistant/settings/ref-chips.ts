import './assistant-settings.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { linkChip } from '#foundation/ui/link-chips.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { refCandidates, refDisplayName } from '#plan/assistant/assistant-refs.ts';
import type { AssistantRef } from '#plan/document/settings-types.ts';
import { linkKindLabels } from '#plan/links/object-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Parts of the plan that the Assistant is pointed at, or kept out of. */
export interface RefChips {
  /** What can be added, in the order in which it is offered. */
  readonly kinds: readonly AssistantRef['kind'][];
  readonly refs: readonly AssistantRef[];
  add(ref: AssistantRef): void;
  remove(ref: AssistantRef): void;
  /** Whether something may be added; anything may, unless this says otherwise. */
  isOffered?(ref: AssistantRef): boolean;
}

const keyOf = ({ kind, id }: AssistantRef): string => `${kind}:${id}`;

/** Shows parts of the plan as chips, with the ways to take them off and to add more. */
export function renderLinkChips(store: PlanStore, chips: RefChips): HTMLElement {
  const { kinds, refs, add, remove, isOffered = () => true } = chips;
  const chosen = new Set(refs.map(keyOf));
  const offered = kinds.map((kind) => ({
    label: `${linkKindLabels[kind]}s`,
    refs: refCandidates(store.data, kind).filter((ref) => !chosen.has(keyOf(ref)) && isOffered(ref)),
  }));
  const pick = (key: string) => {
    const picked = offered.flatMap((group) => group.refs).find((ref) => keyOf(ref) === key);
    if (picked) add({ kind: picked.kind, id: picked.id });
  };
  const groups = offered.map(({ label, refs }) => ({
    label,
    choices: refs.map((ref) => ({ id: keyOf(ref), label: ref.name })),
  }));
  const select = selectControl('Link', '', [{ id: '', label: '+ Link' }], pick, groups);
  select.classList.add('ref-pick');
  select.disabled = groups.every(({ choices }) => choices.length === 0);
  return makeDiv(
    'link-chips',
    refs.map((ref) => {
      const label = refDisplayName(store.data, ref);
      return linkChip({ label, kind: linkKindLabels[ref.kind] }, () => remove(ref), 'Remove');
    }),
    select,
  );
}

/** A list without one of its entries. */
export function withoutRef(refs: readonly AssistantRef[] | undefined, gone: AssistantRef): AssistantRef[] {
  return (refs ?? []).filter((ref) => keyOf(ref) !== keyOf(gone));
}
