import './controls.css';
import { buildElement, makeDiv } from './element.ts';

const longestWords = 44;

const groups = new WeakMap<HTMLSelectElement, HTMLElement>();

/** Whether a menu has few and short enough options to be shown as a row of buttons. */
export function isSegmentable(select: HTMLSelectElement): boolean {
  if (select.multiple || select.size > 1 || 'keepSelect' in select.dataset) return false;
  if (select.classList.contains('rich-tool-select') || select.closest('.rich-tools')) return false;
  const entries = [...select.options];
  if (entries.length !== 2 && entries.length !== 3) return false;
  if (entries.length === 3 && entries.some((entry) => entry.value === '')) return false;
  if (entries.some((entry) => entry.hidden)) return false;
  const words = entries.map((entry) => entry.text.trim()).join('');
  return words.length >= 1 && words.length <= longestWords;
}

/** Calls back whenever code sets the value of the menu, because this fires no event. */
function watchValue(select: HTMLSelectElement, onSet: () => void): void {
  const inherited = Object.getOwnPropertyDescriptor(HTMLSelectElement.prototype, 'value');
  Object.defineProperty(select, 'value', {
    configurable: true,
    get: () => inherited?.get?.call(select),
    set(value: string) {
      inherited?.set?.call(select, value);
      onSet();
    },
  });
}

/** Shows a short menu as a row of buttons beside it. The hidden menu still holds the value. */
export function enhanceSelect(select: HTMLSelectElement): void {
  const known = groups.get(select);
  if (known) {
    // When a redraw inserts the same menu again, its buttons have to be inserted again, too.
    if (select.nextElementSibling !== known) select.after(known);
    return;
  }
  if (!isSegmentable(select)) return;

  const buttons = [...select.options].map((entry) => {
    const { value } = entry;
    return buildElement(
      'button',
      {
        class: 'seg-b',
        type: 'button',
        value,
        onClick: () => {
          if (select.disabled || select.value === value) return;
          select.value = value;
          select.dispatchEvent(new Event('input', { bubbles: true }));
          select.dispatchEvent(new Event('change', { bubbles: true }));
        },
      },
      entry.text.trim(),
    );
  });
  const group = makeDiv('seg-toggle', buttons);
  group.role = 'group';
  group.ariaLabel = select.getAttribute('aria-label');
  if (select.title) group.title = select.title;

  const follow = () => {
    for (const button of buttons) {
      const isOn = button.value === select.value;
      button.classList.toggle('on', isOn);
      button.setAttribute('aria-pressed', String(isOn));
      button.disabled = select.disabled;
    }
    const { display, visibility } = select.style;
    group.hidden = select.hidden || display === 'none' || visibility === 'hidden';
  };
  select.addEventListener('change', follow);
  watchValue(select, follow);
  new MutationObserver(follow).observe(select, { attributeFilter: ['disabled', 'hidden', 'style'] });

  select.classList.add('seg-src');
  select.tabIndex = -1;
  select.setAttribute('aria-hidden', 'true');
  groups.set(select, group);
  select.after(group);
  follow();
}

/** Shows all short menus on the page as buttons, including those that are added later. */
export function watchSelects(): void {
  const enhanceIn = (root: ParentNode) => root.querySelectorAll('select').forEach(enhanceSelect);
  enhanceIn(document);
  new MutationObserver((changes) => {
    for (const node of changes.flatMap((change) => [...change.addedNodes])) {
      if (node instanceof HTMLSelectElement) enhanceSelect(node);
      else if (node instanceof Element) enhanceIn(node);
    }
  }).observe(document.body, { childList: true, subtree: true });
}
