/** Whether the person prefers reduced motion. */
export function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}

/** Scrolls to an element, smoothly unless the person wants less motion. */
export function glideTo(element: Element | null | undefined, block: ScrollLogicalPosition = 'start'): void {
  element?.scrollIntoView({ block, behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
}
