import { aheadOfUse } from '#foundation/ahead-of-use.ts';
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
  let isLoading = false;
  const begin = async () => {
    if (isLoading || loaded.value) return;
    isLoading = true;
    try {
      loaded.value = await load();
    } catch (error) {
      // Drawing it again tries again; nobody has to do that once there is a network.
      addEventListener('online', begin, { once: true });
      throw error;
    } finally {
      isLoading = false;
    }
  };
  if (!isRare) aheadOfUse(begin);
  return () => {
    const part = loaded.value;
    if (part === undefined) void begin();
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
