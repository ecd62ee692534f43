import '../rooms.ts';
import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

/** Splits a selector at the matches of a pattern, except within brackets. */
function cut(selector: string, pattern: RegExp): string[] {
  let depth = 0;
  const parts = [''];
  for (const character of selector) {
    if (character === '(' || character === '[') depth += 1;
    if (character === ')' || character === ']') depth -= 1;
    if (depth === 0 && pattern.test(character)) parts.push('');
    else parts.push(`${parts.pop()}${character}`);
  }
  return parts.filter((part) => part.trim());
}

/** The selectors of a style sheet, split into their steps. Nested rules include the selectors around them. */
function selectorsIn(rules: CSSRuleList, around: readonly string[] = []): string[][] {
  return [...rules].flatMap((rule) => {
    const own = rule instanceof CSSStyleRule ? cut(rule.selectorText, /,/) : [];
    const nested = 'cssRules' in rule ? (rule.cssRules as CSSRuleList) : undefined;
    const steps = own.map((selector) => {
      const parts = cut(selector, /[\s>+~]/);
      if (!selector.includes('&')) return [...around, ...parts];
      const withParent = (part: string) => [...around.slice(0, -1), part.replace('&', around.at(-1) ?? '')];
      return parts.flatMap((part) => (part.includes('&') ? withParent(part) : part));
    });
    const inner = own.length > 0 ? steps : [[...around]];
    return [...steps, ...(nested ? inner.flatMap((each) => selectorsIn(nested, each)) : [])];
  });
}

test('moving the pointer or the focus restyles only a few elements', () => {
  const selectors = [...document.styleSheets].flatMap(({ cssRules }) => selectorsIn(cssRules));
  expect(selectors.length).toBeGreaterThan(1000);
  const lastOf = (steps: readonly string[]) => steps.at(-1)?.replaceAll(/:not\([^)]*\)/g, '') ?? '';
  const moved = selectors.filter((steps) => steps.slice(0, -1).some((step) => /:(hover|focus)/.test(step)));
  const broad = moved.filter((steps) => !/[.#[:]/.test(lastOf(steps)));
  expect(broad.map((steps) => steps.join(' '))).toEqual([]);

  // All elements around the focused one match `:focus-within`. Whenever that changes, the browser checks every element
  // that such a rule could affect.
  const task = makeTask('Paint', { note: 'Blue', scheduledFor: '2026-03-04' });
  const row = renderTaskRow(makeStore({ tasks: [task] }), task);
  const inEachRow = [row, ...row.querySelectorAll('*')].flatMap(({ classList }) => [...classList]);
  const asksRows = moved.filter(
    (steps) =>
      steps.slice(0, -1).some((step) => step.includes(':focus-within')) &&
      inEachRow.some((name) => new RegExp(`\\.${name}(?![\\w-])`).test(lastOf(steps))),
  );
  expect(asksRows.map((steps) => steps.join(' '))).toEqual([]);
});
