import { drawNow } from '#foundation/ui/redraw.ts';

/** Focuses the field of the last item and selects its text, so that typing replaces the default name. */
export function typeOverNewest(selector: string): void {
  drawNow();
  const field = [...document.querySelectorAll<HTMLInputElement>(selector)].at(-1);
  field?.focus();
  field?.select();
}
