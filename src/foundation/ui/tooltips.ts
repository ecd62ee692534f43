const wordsOf = (text: string): string[] =>
  text
    .replace('&', 'and')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * Whether a part of a tooltip only describes mouse actions, which don't help screen reader users. Parts that mention
 * keys are useful.
 */
const isForMouse = (part: string): boolean =>
  /\b(?:drag|drop|double-click)\b/i.test(part) && !/\bkeys\b/.test(part);

/**
 * The part of a tooltip that screen readers should read out after the name: without what the name already says, and
 * without mouse actions.
 */
function told(tip: string, name: string): string {
  const parts = tip.split(/(?<=\s)[·—](?=\s)|\.(?=\s|$)/).flatMap((part) => part.trim() || []);
  const known = new Set(wordsOf(name));
  const isKnown = (part: string) => wordsOf(part).every((word) => known.has(word));
  const worth = parts.filter((part) => !isKnown(part) && !isForMouse(part));
  return worth.length === parts.length ? tip : worth.join('. ');
}

/**
 * The descriptions that were derived from tooltips. Any other description was set for the control itself and isn't
 * changed.
 */
const made = new WeakMap<Element, string>();

function tellTip(control: Element): void {
  const { ariaDescription } = control;
  if (ariaDescription !== null && ariaDescription !== made.get(control)) return;
  const tip = control.getAttribute('title') ?? '';
  const words = told(tip, control.ariaLabel ?? control.textContent);
  if (words === tip && ariaDescription === null) return;
  made.set(control, words);
  if (words !== ariaDescription) control.ariaDescription = words;
}

const tipped = '[title]:is(button, a, [aria-label], [role])';

/**
 * Shortens what screen readers read out of the tooltips of all controls, including those that are added later, to what
 * isn't already in the control's name.
 */
export function watchTips(): void {
  document.querySelectorAll(tipped).forEach(tellTip);
  new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      const nodes = type === 'attributes' ? [target] : addedNodes;
      for (const node of nodes) {
        if (!(node instanceof Element)) continue;
        if (node.matches(tipped)) tellTip(node);
        if (type === 'childList') node.querySelectorAll(tipped).forEach(tellTip);
      }
    }
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['title', 'aria-label'] });
}
