import '../rooms.ts';
import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

/** Cuts a selector at what a pattern finds outside of brackets. */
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

/** Every selector of a style sheet as its steps, with those of the rules that it is nested in before it. */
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

test('a pointer or focus that moves restyles what is named, not all that lies there', () => {
  const selectors = [...document.styleSheets].flatMap(({ cssRules }) => selectorsIn(cssRules));
  expect(selectors.length).toBeGreaterThan(1000);
  const lastOf = (steps: readonly string[]) => steps.at(-1)?.replaceAll(/:not\([^)]*\)/g, '') ?? '';
  const moved = selectors.filter((steps) => steps.slice(0, -1).some((step) => /:(hover|focus)/.test(step)));
  const broad = moved.filter((steps) => !/[.#[:]/.test(lastOf(steps)));
  expect(broad.map((steps) => steps.join(' '))).toEqual([]);

  // Whatever has the focus, all around it has it within: the browser then asks everything that any rule names so.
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
