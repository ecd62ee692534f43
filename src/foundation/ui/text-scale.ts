let scale: number | undefined;

/** How large the person has text drawn, beside its usual size; that does not change while the page is open. */
export function textScale(): number {
  scale ??= Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1;
  return scale;
}
