import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { pageCatalog } from '#plan/pages/page-catalog.ts';
import { goTo, openSamplePlan, tourDevices, wholeTour } from './kit/tour.ts';
import { boxOf, type } from './kit/visit.ts';

/** How people press a button. */
const ways = ['click', 'dblclick'] as const;

const controlsOn = (page: Page) => page.locator('button, [role="button"]').filter({ visible: true });

/** Words on the buttons that open a field. Most other buttons aren't pressed, which saves minutes. */
const opening = /^\+|\b(add|assistant|find|icon|link|log|new|rename|write)\b/i;

/** What the visible controls do. Those that do the same for different records are equal. */
const actionsOn = (page: Page) =>
  controlsOn(page).evaluateAll((controls) =>
    controls.map((control) => {
      const name = (control as HTMLElement).title || control.ariaLabel || control.textContent;
      return name.trim().split(/\s+/, 4).join(' ');
    }),
  );

/** The text of the focused field. Undefined if none has the focus. */
const writtenOn = (page: Page) =>
  page.evaluate(() => {
    const field = document.activeElement as HTMLInputElement;
    const isField = field.matches('textarea, input:not([type]), [type="text"], [type="search"]');
    if (isField) return field.readOnly ? undefined : field.value;
    return field.isContentEditable ? field.textContent : undefined;
  });

test(
  'a field that was opened by a click gets what is typed then, also after a double click',
  async () => {
    const known = new Set<string>();
    const lost: string[] = [];
    let tries = 0;

    const pressAll = async (page: Page, id: string) => {
      const begin = async () => {
        for (let layer = 0; layer < 3; layer++) await page.keyboard.press('Escape');
        await goTo(page, 'views');
        return (await goTo(page, id)) === id;
      };
      if (!(await begin())) return;
      for (const action of await actionsOn(page)) {
        if (known.has(action) || !opening.test(action)) continue;
        known.add(action);
        for (const way of ways) {
          const at = (await actionsOn(page)).indexOf(action);
          if (at < 0) break;
          const control = controlsOn(page).nth(at);
          await control.evaluate((element) => element.scrollIntoView({ block: 'center' }));
          const { x, y, width, height } = await boxOf(control);
          await page.mouse[way](x + width / 2, y + height / 2);
          const opensField = way !== 'click' || (await writtenOn(page)) !== undefined;
          if (opensField) {
            tries += 1;
            // A draft may still have the text of the last try.
            const text = `Note the date ${tries}.`;
            await type(page, text);
            if (!(await writtenOn(page))?.includes(text)) lost.push(`${id}: ${action}, ${way}`);
          }
          await begin();
          if (!opensField) break;
        }
      }
    };

    const ids = [...pageCatalog.keys()];
    const pressSome = async () => {
      const page = await openSamplePlan(tourDevices.wide);
      for (let id = ids.shift(); id; id = ids.shift()) await pressAll(page, id);
    };
    await Promise.all([pressSome(), pressSome(), pressSome()]);
    expect(lost).toEqual([]);
    expect(tries).toBeGreaterThan(40);
  },
  2 * wholeTour,
);
