import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { loadPatiently } from '#foundation/load-patiently.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement } from './element.ts';
import { openWhenLoaded } from './windows.ts';

interface LateOptions {
  /** Whether few people need it. It is then loaded only when it is first used, not in the background. */
  isRare?: boolean;
}

/**
 * Returns a function for something whose code is loaded later: undefined at first, and the loaded value afterwards.
 * Parts of the screen that were drawn without it are then redrawn. The code is loaded in the background, or immediately
 * when it is first asked for.
 */
export function late<Part>(load: () => Promise<Part>, { isRare }: LateOptions = {}): () => Part | undefined {
  const loaded = new Signal<Part | undefined>(undefined);
  let isAskedFor = false;
  const take = async () => {
    loaded.value ??= await load();
  };
  const takeNow = isRare ? () => loadPatiently(take) : aheadOfUse(take);
  return () => {
    const part = loaded.value;
    if (part === undefined && !isAskedFor) {
      isAskedFor = true;
      void takeNow();
    }
    return part;
  };
}

/**
 * A placeholder for something that is loaded later. With a minimum height, what is below doesn't move when it appears.
 */
export function emptyPlace(leastHeight = ''): HTMLElement {
  return buildElement('div', { style: { minHeight: leastHeight } });
}

interface LateDrawingOptions extends LateOptions {
  leastHeight?: string;
}

/** Draws with a function that is loaded later. Until then, an empty element is shown. */
export function drawnLate<Given extends unknown[], Drawn>(
  load: () => Promise<(...given: Given) => Drawn>,
  { leastHeight, ...options }: LateDrawingOptions = {},
): (...given: Given) => Drawn | HTMLElement {
  const drawer = late(load, options);
  return (...given) => {
    const draw = drawer();
    return draw ? draw(...given) : emptyPlace(leastHeight);
  };
}

/**
 * Makes a function that opens a window callable from the start, although it is loaded in the background. Once it is
 * loaded, calls run immediately, within the same press: phones only let a field get the focus during a press.
 */
export function calledLate<Given extends unknown[]>(
  load: () => Promise<(...given: Given) => void>,
): (...given: Given) => void {
  let call: ((...given: Given) => void) | undefined;
  const begin = aheadOfUse(async () => {
    call ??= await load();
    return call;
  });
  return (...given) => {
    if (call) call(...given);
    else openWhenLoaded(begin().then((loaded) => () => loaded(...given)));
  };
}
