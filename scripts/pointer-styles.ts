import type { CSSOptions } from 'vite';

type Plugins = NonNullable<Exclude<NonNullable<CSSOptions['postcss']>, string>['plugins']>;

const forPointers = '(hover: hover)';

/** Whether a selector is about what the pointer is over, and not about what it is not over. */
const isHovered = (selector: string): boolean => selector.replace(/\([^()]*\)/g, '').includes(':hover');

/**
 * Keeps `:hover` for devices with a pointer. A finger leaves none behind, but browsers go on showing what it has
 * touched as hovered, which looks as if it were chosen.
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
