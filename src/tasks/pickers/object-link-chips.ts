import { makeDiv } from '#foundation/ui/element.ts';
import { addLinkButton, linkChip } from '#foundation/ui/link-chips.ts';
import { openLinkPicker } from '#foundation/ui/link-picker.ts';
import { linkCandidates, linkTargetName, objectLinksOf } from '#plan/links/linked-objects.ts';
import { canLinkKinds, type LinkTarget, linkKindLabels } from '#plan/links/object-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Opens a menu for adding links to a record. Several can be added one after the other. */
export function openObjectLinkPicker(store: PlanStore, target: LinkTarget, title: string): void {
  const candidates = new Map(
    linkCandidates(store.data, target).map((candidate) => [`${candidate.kind}:${candidate.id}`, candidate]),
  );
  const options = [...candidates].flatMap(([id, candidate]) => {
    const label = linkTargetName(store.data, candidate);
    return label ? { id, label, sub: linkKindLabels[candidate.kind] } : [];
  });
  const link = (id: string) => {
    const picked = candidates.get(id);
    if (picked) store.setObjectLink(target, picked, true);
  };
  openLinkPicker(title, options, link);
}

/** All links of a record as chips, with buttons that remove them and add more. */
export function linkChips(store: PlanStore, target: LinkTarget, title = 'Link'): HTMLElement {
  const chips = objectLinksOf(store.data, target).flatMap((linked) => {
    const label = linkTargetName(store.data, linked);
    if (!label) return [];
    const unlink = () => store.setObjectLink(target, linked, false);
    const kind = linkKindLabels[linked.kind];
    return linkChip({ label, kind }, canLinkKinds(target, linked) ? unlink : undefined);
  });
  const more = addLinkButton(title, () => openObjectLinkPicker(store, target, title));
  return makeDiv('link-chips', chips, more);
}
