/** Runs an action after the page has been painted once, so that changes made by the action are animated. */
export function afterTwoFrames(action: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(action));
}
