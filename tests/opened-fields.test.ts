import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { pageCatalog } from '#plan/pages/page-catalog.ts';
import { goTo, openSamplePlan, tourDevices, wholeTour } from './kit/tour.ts';
import { type } from './kit/visit.ts';

/** How people press a button: how long they wait before each further press, in milliseconds. */
const ways: Readonly<Record<string, readonly number[]>> = {
  once: [],
  'twice at once': [80],
  'again after a moment': [600],
};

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
  'a field that was opened by a press gets what is typed then, even if people have pressed twice',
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
        const toTry = Object.entries(ways);
        for (const [way, waits] of toTry) {
          const at = (await actionsOn(page)).indexOf(action);
          if (at < 0) break;
          const control = controlsOn(page).nth(at);
          await control.evaluate((element) => element.scrollIntoView({ block: 'center' }));
          const { x = 0, y = 0, width = 0, height = 0 } = (await control.boundingBox()) ?? {};
          const press = () => page.mouse.click(x + width / 2, y + height / 2);
          // The hand comes from elsewhere. What moves under a mouse that rests can't be pressed at once.
          await page.mouse.move(0, 0);
          await press();
          for (const wait of waits) {
            await page.waitForTimeout(wait);
            await press();
          }
          const opensField = way !== 'once' || (await writtenOn(page)) !== undefined;
          if (opensField) {
            tries += 1;
            // A draft may still have the text of the last try.
            const text = `Note the date ${tries}.`;
            await type(page, text);
            if (!(await writtenOn(page))?.includes(text)) {
              // On a busy machine, the second press can come so late that it closes the field, as it should. A fault
              // comes back.
              if (toTry.length === Object.keys(ways).length) toTry.push([way, waits]);
              else lost.push(`${id}: ${action}, ${way}`);
            }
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
    expect(tries).toBeGreaterThan(60);
  },
  2 * wholeTour,
);
