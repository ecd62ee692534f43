import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { loadPatiently } from '#foundation/load-patiently.ts';
import { Remembered } from '#foundation/reads.ts';
import { buildElement } from './element.ts';

/** How something loads. */
interface LateOptions {
  /** Few ever need it: it loads with its first use, and not ahead of that. */
  isRare?: boolean;
}

/**
 * Gives something whose code comes later, and nothing while that is not there: what was drawn without it is drawn again
 * then. It loads ahead of its use, or at once for whoever asks earlier.
 */
export function late<Part>(load: () => Promise<Part>, { isRare }: LateOptions = {}): () => Part | undefined {
  const loaded = new Remembered<Part | undefined>(undefined);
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

/** Keeps the place of something late, with the height that it takes at least: what stands below is not to move when it comes. */
export function emptyPlace(leastHeight = ''): HTMLElement {
  return buildElement('div', { style: { minHeight: leastHeight } });
}

/** How something loads that is drawn. */
interface LateDrawingOptions extends LateOptions {
  leastHeight?: string;
}

/** Draws with what `load` brings. Until that is there, an empty element keeps the place. */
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
