/** Runs an action after the page was painted once, so that what the action changes can be seen to move. */
export function afterTwoFrames(action: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(action));
}
