import type { AssistantProposal, ContainerKind } from './proposals.ts';

/** A proposal that makes something to which others can belong. */
export type ContainerProposal = Extract<AssistantProposal, { type: ContainerKind }>;

/** The proposal of the same answer that makes the goal, pillar, list or notebook to which this one will belong. */
export function siblingOf(
  item: AssistantProposal,
  kind: ContainerKind,
  group: readonly AssistantProposal[],
): ContainerProposal | undefined {
  const ref = (item as { [Field in `${ContainerKind}Ref`]?: string })[`${kind}Ref`];
  // It has to be of that kind. An answer can use a name twice, and the references would then lead in a circle.
  const makes = (other: AssistantProposal): other is ContainerProposal =>
    other.type === kind && other.ref === ref;
  return ref === undefined ? undefined : group.find(makes);
}
