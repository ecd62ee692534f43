import type { AssistantProposal, ContainerKind } from './proposals.ts';

/** A proposal that makes something to which others can belong. */
export type ContainerProposal = Extract<AssistantProposal, { type: ContainerKind }>;

/** The proposal of the same answer that makes the goal, pillar, list or notebook to which this one is to belong. */
export function siblingOf(
  item: AssistantProposal,
  kind: ContainerKind,
  group: readonly AssistantProposal[],
): ContainerProposal | undefined {
  const ref = (item as { [Field in `${ContainerKind}Ref`]?: string })[`${kind}Ref`];
  // Only one of that kind: answers can give a name twice, and then would lead in a circle.
  const makes = (other: AssistantProposal): other is ContainerProposal =>
    other.type === kind && other.ref === ref;
  return ref === undefined ? undefined : group.find(makes);
}
