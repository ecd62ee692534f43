import type { CSSOptions } from 'vite';

type Plugins = NonNullable<Exclude<NonNullable<CSSOptions['postcss']>, string>['plugins']>;

const forPointers = '(hover: hover)';

/** Whether a selector matches hovered elements, as opposed to those that aren't hovered. */
const isHovered = (selector: string): boolean => selector.replace(/\([^()]*\)/g, '').includes(':hover');

/**
 * Limits `:hover` to devices with a pointer. On touch screens, browsers keep showing the last touched element as
 * hovered, which looks as if it were selected.
 */
export const pointerStyles: Plugins[number] = {
  postcssPlugin: 'pointer-styles',
  Rule(rule, { AtRule }) {
    const hovered = rule.selectors.filter(isHovered);
    const { parent } = rule;
    if (
      !hovered.length ||
      (parent?.type === 'atrule' && 'params' in parent && parent.params === forPointers)
    ) {
      return;
    }
    const others = rule.selectors.filter((selector) => !isHovered(selector));
    if (others.length) rule.cloneBefore({ selectors: others });
    const forPointersOnly = new AtRule({ name: 'media', params: forPointers });
    rule.replaceWith(forPointersOnly);
    rule.selectors = hovered;
    forPointersOnly.append(rule);
  },
};
