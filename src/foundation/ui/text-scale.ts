let scale: number | undefined;

/** The person's text size in relation to the normal one. It doesn't change while the page is open. */
export function textScale(): number {
  scale ??= Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1;
  return scale;
}
