/**
 * A new order of the navigation, given by the keys that were on screen: saved keys that were not stay right behind
 * the key they were saved after.
 */
export function mergeNavOrder(saved: readonly string[] | undefined, keys: readonly string[]): string[] {
  const merged = [...keys];
  saved?.forEach((key, index) => {
    if (merged.includes(key)) return;
    const previous = index > 0 ? merged.indexOf(saved[index - 1] ?? '') : -1;
    merged.splice(previous + 1, 0, key);
  });
  return merged;
}
