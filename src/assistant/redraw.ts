/** Draws whatever shows the plan after a change of it that came with the conversation, the conversation included. */
export function redrawAfterAssistant(): void {}
