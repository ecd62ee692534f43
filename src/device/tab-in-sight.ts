const lockName = 'orvane.in-sight';

/** Lets the other tabs know while this one can be seen. Returns the function that ends this. */
export function tellWhileInSight(): () => void {
  let release: (() => void) | undefined;
  const follow = () => {
    release?.();
    release = undefined;
    if (document.hidden) return;
    const isOver = new Promise<void>((resolve) => {
      release = resolve;
    });
    // The browser also ends this if the tab is closed.
    void navigator.locks?.request(lockName, { mode: 'shared' }, () => isOver);
  };
  document.addEventListener('visibilitychange', follow);
  follow();
  return () => {
    document.removeEventListener('visibilitychange', follow);
    release?.();
  };
}

/** Whether any tab with the plan can be seen. */
export async function isAnyTabInSight(): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name }) => name === lockName);
}
