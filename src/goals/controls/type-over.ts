import { drawNow } from '#foundation/ui/following.ts';

/** Lets the person type the words of what was just added last, over those that stand there for now. */
export function typeOverNewest(selector: string): void {
  drawNow();
  const field = [...document.querySelectorAll<HTMLInputElement>(selector)].at(-1);
  field?.focus();
  field?.select();
}
