let redraw = (): void => {};

/** Sets what draws the application after the Assistant has changed the plan. */
export function setAssistantRedraw(draw: () => void): void {
  redraw = draw;
}

/** Draws whatever shows the plan after a change of it that came with the conversation, the conversation included. */
export function redrawAfterAssistant(): void {
  redraw();
}
