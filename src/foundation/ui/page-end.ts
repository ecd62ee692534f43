/**
 * Calls `save` whenever the page may end in the next moment: when it is hidden, left or closed. This comes before the
 * shell saves the plan.
 *
 * Firefox can stop the scripts of a page that is being closed at any moment after `beforeunload`, even in the middle of
 * `pagehide`. The person may still stay, so `save` must not end what they are doing.
 */
export function beforePageEnds(save: () => void, signal?: AbortSignal): void {
  const options = { capture: true, ...(signal && { signal }) };
  for (const event of ['beforeunload', 'pagehide']) window.addEventListener(event, save, options);
  window.addEventListener('visibilitychange', () => document.hidden && save(), options);
}
