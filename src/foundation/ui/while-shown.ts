/** Calls back at regular intervals for as long as an element is on the page. */
export function whileShown(element: HTMLElement, everyMs: number, callback: () => void): void {
  const timer = setInterval(() => {
    if (element.isConnected) callback();
    else clearInterval(timer);
  }, everyMs);
}
