/** Whether the phone app reports that the button of the pen is held. Some devices don't tell the page itself. */
let isHeld = false;

export function isPenButtonReported(): boolean {
  return isHeld;
}

if (typeof window !== 'undefined') {
  window.addEventListener('orvane-pen', (event) => {
    isHeld = event instanceof CustomEvent && Boolean(event.detail?.held);
  });
}
