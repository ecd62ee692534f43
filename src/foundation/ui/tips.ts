const wordsOf = (text: string): string[] =>
  text
    .replace('&', 'and')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];

/** What only a mouse can do is of no use to a listener; what keys do, too, is. */
const isForMouse = (part: string): boolean =>
  /\b(?:drag|drop|double-click)\b/i.test(part) && !/\bkeys\b/.test(part);

/** What of a tip is worth being read out after a name: not what that says already, nor what is for the mouse. */
function told(tip: string, name: string): string {
  const parts = tip.split(/\s+[·—]\s+|\.(?:\s+|$)/).filter(Boolean);
  const known = wordsOf(name);
  const isKnown = (part: string) => wordsOf(part).every((word) => known.includes(word));
  const worth = parts.filter((part) => !isKnown(part) && !isForMouse(part));
  return worth.length === parts.length ? tip : worth.join('. ');
}

/** What was made of a tip, so that it is told from words that a control was given for its own. */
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

/** Has of the tips of all controls only that read out which the listener does not know by then, those to come included. */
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
