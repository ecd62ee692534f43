import type { Page } from 'playwright';

/**
 * Makes the page check where the focus is at each press of the Tab key, before the focus moves on. Returns how many
 * presses lead through the frontmost window or, without one, through a part of the page.
 */
function beginWalk(part: 'main' | 'body'): number {
  const { activeElement, body } = document;
  const front =
    [...document.querySelectorAll('[aria-modal="true"]')].at(-1) ??
    activeElement?.closest('[role="dialog"], [role="menu"]');
  const root = front ?? document.querySelector<HTMLElement>(part) ?? body;

  const nameOf = (element: Element) =>
    `“${element.ariaLabel ?? element.textContent?.trim().slice(0, 40)}” (${element.getAttribute('class') ?? element.localName})`;
  /** The element that covers a control at its middle and its corners, if it is covered completely. */
  const coverOf = (control: Element) => {
    // If the control takes no pointer, its parent is checked instead.
    const isPressed = getComputedStyle(control).pointerEvents !== 'none';
    const stop = isPressed ? control : (control.parentElement ?? control);
    const { left, right, top, bottom } = stop.getBoundingClientRect();
    const corners = [left + 3, right - 3].flatMap((x) => [top + 3, bottom - 3].map((y) => [x, y] as const));
    const hits = [[(left + right) / 2, (top + bottom) / 2] as const, ...corners].map(([x, y]) =>
      document.elementFromPoint(x, y),
    );
    // A toast doesn't count, because it disappears by itself, and neither does a phone's bar that is coming back.
    const isPassing = (hit: Element) =>
      hit.closest('.toast') ?? hit.closest('.pbar-wrap')?.getAnimations().length;
    const isSeen = hits.some((hit) => hit && (stop.contains(hit) || hit.contains(stop) || isPassing(hit)));
    return isSeen ? undefined : (hits[0] ?? body);
  };

  /** A field for a day or a time has four stops of its own, and the walk may turn round at one. */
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
  // A window opens with its focus in sight. A page can open further down than what had the focus before.
  let isWalking = !!front;
  const onKey = ({ key }: KeyboardEvent) => {
    if (key !== 'Tab') return;
    if (isWalking) look();
    isWalking = true;
    presses += 1;
  };
  window.addEventListener('keydown', onKey, true);
  window.addEventListener('focusin', onFocus, true);
  const endWalk = () => {
    look();
    window.removeEventListener('keydown', onKey, true);
    window.removeEventListener('focusin', onFocus, true);
    // Gives the focus back to the element that had it before the walk.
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
  // A month of days is one stop, with the arrow keys to go through it.
  const days = stops.filter((stop) =>
    /^\d{1,2}$/.test(stop.getAttribute('data-number') ?? stop.textContent.trim()),
  );
  if (days.length > 14) faults.add(`${days.length} days take a press of the Tab key each`);
  const further = 3 * stops.filter((stop) => stop.matches('[type="date"], [type="time"]')).length;
  return Math.max(stops.length + further, mostPresses) + 1;
}

/**
 * Walks with the Tab key forwards and back through the frontmost window or, without one, through the content of the
 * page or the whole page. Reports where the focus gets stuck, goes behind the window or can't be seen, and gives the
 * focus back to the element that had it.
 */
export async function focusFaults(page: Page, part: 'main' | 'body' = 'main'): Promise<string[]> {
  const steps = await page.evaluate(beginWalk, part);
  const keyboard = await page.context().newCDPSession(page);
  const tab = { type: 'rawKeyDown', key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9 } as const;
  const shift = 8;
  // All presses are sent at once, because waiting for the answer to each would take far longer than the walk.
  const presses = [0, shift].flatMap((modifiers) =>
    Array.from({ length: steps }, () => keyboard.send('Input.dispatchKeyEvent', { ...tab, modifiers })),
  );
  await Promise.all(presses);
  await keyboard.detach();
  return page.evaluate(() => (window as unknown as { endWalk: () => string[] }).endWalk());
}
