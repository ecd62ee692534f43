/** Whether the phone app says that the button of the pen is held; a page alone may not be told. */
let isHeld = false;

export function isPenButtonReported(): boolean {
  return isHeld;
}

if (typeof window !== 'undefined') {
  window.addEventListener('orvane-pen', (event) => {
    isHeld = event instanceof CustomEvent && Boolean(event.detail?.held);
  });
}
