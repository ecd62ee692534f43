import type { Page } from 'playwright';

/** How long after the first of two quick taps the second begins, and how long a tap takes, in seconds. */
const [secondTapS, tapS] = [0.15, 0.06];

/**
 * Lets everything on a page be pressed by finger, and the browser report it as phones do: each tap is a first click, and
 * two quick ones are no double click.
 */
export async function pressByFinger(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  // The browser of a computer counts quick taps. Whenever this is set, it begins anew.
  const countAnew = () => browser.send('Emulation.setEmitTouchEventsForMouse', { enabled: false });
  const tapTwice = async (x: number, y: number) => {
    const start = Date.now() / 1000;
    // The page is told these times, so the taps belong together on a slow computer, too.
    for (const timestamp of [start, start + secondTapS]) {
      const end = { touchPoints: [], timestamp: timestamp + tapS };
      await countAnew();
      await browser.send('Input.dispatchTouchEvent', {
        type: 'touchStart',
        touchPoints: [{ x, y }],
        timestamp,
      });
      await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', ...end });
      await page.waitForTimeout(1000 * secondTapS);
    }
  };

  const { mouse, touchscreen } = page;
  const tapAt = touchscreen.tap.bind(touchscreen);
  touchscreen.tap = async (x, y) => {
    await countAnew();
    await tapAt(x, y);
  };
  mouse.click = touchscreen.tap;
  mouse.dblclick = tapTwice;

  // All locators press by way of their frame.
  const frame = page.mainFrame();
  const tap = frame.tap.bind(frame);
  frame.tap = async (selector, options) => {
    await countAnew();
    await tap(selector, options);
  };
  frame.click = frame.tap;
  frame.dblclick = async (selector) => {
    const target = frame.locator(selector);
    await target.scrollIntoViewIfNeeded();
    const [x, y] = await target.evaluate((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return [x + width / 2, y + height / 2] as const;
    });
    await tapTwice(x, y);
  };
}
