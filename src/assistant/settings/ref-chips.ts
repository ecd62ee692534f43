import './assistant-settings.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { linkChip } from '#foundation/ui/link-chips.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { refCandidates, refDisplayName } from '#plan/assistant/assistant-refs.ts';
import type { AssistantRef } from '#plan/document/settings-types.ts';
import { linkKindLabels } from '#plan/links/object-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A list of references to items of the plan, with the functions that change it. */
export interface RefChips {
  /** The kinds of items that can be added, in the order of the menu. */
  readonly kinds: readonly AssistantRef['kind'][];
  readonly refs: readonly AssistantRef[];
  add(ref: AssistantRef): void;
  remove(ref: AssistantRef): void;
  /** Whether an item can be added. By default, every item can. */
  isOffered?(ref: AssistantRef): boolean;
}

const keyOf = ({ kind, id }: AssistantRef): string => `${kind}:${id}`;

/** Shows the references as chips that can be removed, and a menu that adds more. */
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

/** The references without the given one. */
export function withoutRef(refs: readonly AssistantRef[] | undefined, gone: AssistantRef): AssistantRef[] {
  return (refs ?? []).filter((ref) => keyOf(ref) !== keyOf(gone));
}
