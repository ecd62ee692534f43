/*
 * Checks in a real browser what the markup cleaner and the rich view produce, since the result
 * depends on how browsers parse. Generated markup has to survive parsing unchanged, hostile
 * samples must neither run code nor leave unexpected elements, and the table of named characters
 * has to agree with the browser's own.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { namedCharacters } from '#foundation/character-references.ts';
import { nastyMarkup } from '#kit/nasty-markup.ts';
import { sanitizeRichHtml } from '#plan/notes/markup.ts';
import { renderRichView } from './rich-view.ts';

const keptAttributes = ['class', 'style', 'start', 'href', 'target', 'rel', 'data-k', 'data-id'];

test('browsers don’t change clean markup when they parse it, whatever it was made from', () => {
  const template = document.createElement('template');
  fc.assert(
    fc.property(nastyMarkup, (markup) => {
      const clean = sanitizeRichHtml(markup);
      // Content of a template is parsed but stays inert, so no script runs and no image loads.
      template.innerHTML = `<div>${clean}</div>`;
      expect(template.innerHTML).toBe(`<div>${clean}</div>`);
      for (const element of template.content.querySelectorAll('*')) {
        // SVG and MathML elements are no `HTMLElement`, so this also proves that none got through.
        expect(element).toBeInstanceOf(HTMLElement);
        // Reads in reverse: each attribute found has to be in the list of kept ones.
        expect(keptAttributes).toEqual(expect.arrayContaining(element.getAttributeNames()));
      }
    }),
    { numRuns: 2000 },
  );
});

test('nothing in malicious markup is run or loaded when it is shown', async () => {
  const hits: string[] = [];
  Object.assign(window, { hit: (name: string) => hits.push(name) });
  const attacks = [
    '<img src=x onerror="hit(1)"><svg onload="hit(2)"><script>hit(3)</script></svg>',
    '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=x onerror=hit(4)&gt;">',
    '<noscript><p title="</noscript><img src=x onerror=hit(5)>">',
    '<svg></p><style><a id="</style><img src=x onerror=hit(6)>">',
    '<form><math><mtext></form><form><mglyph><style></math><img src onerror=hit(7)>',
    '<a href="https://a.example/&quot; onfocus=&quot;hit(8)&quot; autofocus tabindex=1 x=&quot;">x</a>',
    '<p style="background:url(javascript:hit(9))" onanimationstart="hit(10)">y</p>',
    '<textarea><img src=x onerror=hit(11)></textarea>',
  ];
  document.body.append(...attacks.map((attack) => renderRichView(attack, 'is-hostile')));
  // Handlers such as `onerror` fire later, not during `append`, so the test gives them time before
  // it counts.
  await new Promise((done) => setTimeout(done, 100));
  expect(hits).toEqual([]);
  const views = [...document.querySelectorAll('.rich-body.is-hostile')];
  // Keeps the views with a tag other than `a` or `p`: `<p>` and `</a>` pass, while `<img ` and
  // `<pre>` are reported.
  expect(views.map((view) => view.innerHTML).filter((shown) => /<(?!\/?[ap][ >])/.test(shown))).toEqual([]);
  expect(views.at(-2)?.innerHTML).toBe('<p>y</p>');
  expect(views.at(-1)?.textContent).toBe('<img src=x onerror=hit(11)>');
});

test('the named characters are the same as in browsers', () => {
  const reader = document.createElement('textarea');
  for (const [name, character] of namedCharacters) {
    // A textarea decodes character references but takes tags as text.
    reader.innerHTML = `&${name};`;
    // The name is in both texts so that a failure tells which character differs.
    expect(`${name} ${reader.value}`).toBe(`${name} ${character}`);
  }
});
