/** Whether the person prefers reduced motion. */
export function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}

/** How to scroll by script: smoothly, unless the person wants less motion. */
export function scrollBehavior(): ScrollBehavior {
  return prefersReducedMotion() ? 'auto' : 'smooth';
}

/** Scrolls to an element, smoothly unless the person wants less motion. */
export function glideTo(element: Element | null | undefined, block: ScrollLogicalPosition = 'start'): void {
  element?.scrollIntoView({ block, behavior: scrollBehavior() });
}
