import type { Page } from 'playwright';

/**
 * Has the page look at where the focus is at each press of the Tab key, before that leads on. Gives how many presses lead
 * through the window in front, or else through a part of the page.
 */
function beginWalk(part: 'main' | 'body'): number {
  const { activeElement, body } = document;
  const front =
    [...document.querySelectorAll('[aria-modal="true"]')].at(-1) ??
    activeElement?.closest('[role="dialog"], [role="menu"]');
  const root = front ?? document.querySelector<HTMLElement>(part) ?? body;

  const nameOf = (element: Element) =>
    `“${element.ariaLabel ?? element.textContent?.trim().slice(0, 40)}” (${element.getAttribute('class') ?? element.localName})`;
  /** What lies over the middle and the corners of a control. */
  const coverOf = (control: Element) => {
    // Where it takes no pointer, what it stands on tells.
    const isPressed = getComputedStyle(control).pointerEvents !== 'none';
    const stop = isPressed ? control : (control.parentElement ?? control);
    const { left, right, top, bottom } = stop.getBoundingClientRect();
    const corners = [left + 3, right - 3].flatMap((x) => [top + 3, bottom - 3].map((y) => [x, y] as const));
    const hits = [[(left + right) / 2, (top + bottom) / 2] as const, ...corners].map(([x, y]) =>
      document.elementFromPoint(x, y),
    );
    // A toast goes by itself.
    const isSeen = hits.some(
      (hit) => hit && (stop.contains(hit) || hit.contains(stop) || hit.closest('.toast')),
    );
    return isSeen ? undefined : (hits[0] ?? body);
  };

  /** A field for a day or a time has four stops of its own, and may be where the walk turns round. */
  const mostPresses = 8;
  const faults = new Set<string>();
  if (front && !front.contains(activeElement)) faults.add(`${nameOf(front)} did not get the focus`);
  let presses = 0;
  const onFocus = () => {
    presses = 0;
  };
  const look = () => {
    const { activeElement: stop } = document;
    if (!stop || stop === body) return;
    if (presses > mostPresses && stops.length > 1) faults.add(`${nameOf(stop)} keeps the focus`);
    if (!root.contains(stop)) {
      if (front) faults.add(`${nameOf(stop)} lies behind the window`);
      return;
    }
    const cover = coverOf(stop);
    if (cover) faults.add(`${nameOf(stop)} lies under ${nameOf(cover)}`);
  };
  const onKey = ({ key }: KeyboardEvent) => {
    if (key !== 'Tab') return;
    look();
    presses += 1;
  };
  window.addEventListener('keydown', onKey, true);
  window.addEventListener('focusin', onFocus, true);
  const endWalk = () => {
    look();
    window.removeEventListener('keydown', onKey, true);
    window.removeEventListener('focusin', onFocus, true);
    // The keys that follow are for what had it before.
    if (activeElement instanceof HTMLElement) activeElement.focus();
    return [...faults];
  };
  Object.assign(window, { endWalk });

  if (root instanceof HTMLElement && !front) root.focus();
  const reachable = 'a[href], button, input, select, textarea, [tabindex="0"], [contenteditable="true"]';
  const stops = [...root.querySelectorAll(reachable)].filter(
    (stop) =>
      stop.checkVisibility({ visibilityProperty: true }) &&
      !stop.matches(':disabled, [tabindex="-1"], [inert] *'),
  );
  const further = 3 * stops.filter((stop) => stop.matches('[type="date"], [type="time"]')).length;
  return Math.max(stops.length + further, mostPresses) + 1;
}

/**
 * Walks by the Tab key through the window in front, or else through the content of the page or all of it, and back. Tells
 * where the focus stays, goes behind the window or can't be seen, and gives it back to what had it.
 */
export async function focusFaults(page: Page, part: 'main' | 'body' = 'main'): Promise<string[]> {
  const steps = await page.evaluate(beginWalk, part);
  const keyboard = await page.context().newCDPSession(page);
  const tab = { type: 'rawKeyDown', key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9 } as const;
  const shift = 8;
  // All at once: to wait for the answer to each press would take far longer than the walk.
  const presses = [0, shift].flatMap((modifiers) =>
    Array.from({ length: steps }, () => keyboard.send('Input.dispatchKeyEvent', { ...tab, modifiers })),
  );
  await Promise.all(presses);
  await keyboard.detach();
  return page.evaluate(() => (window as unknown as { endWalk: () => string[] }).endWalk());
}
