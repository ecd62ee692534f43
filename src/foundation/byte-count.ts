/**
 * Writes a byte count as short text, trying gigabytes first and ending with plain bytes, in steps
 * of 1024.
 */
const kilo = 1024;

const rounded = (count: number): number => Math.round(count * 10) / 10;

/** A number of bytes in a readable unit. */
export function formatBytes(count: number): string {
  if (!Number.isFinite(count)) return 'Unlimited';
  if (count >= kilo ** 3) return `${rounded(count / kilo ** 3)} GB`;
  if (count >= kilo ** 2) return `${rounded(count / kilo ** 2)} MB`;
  return count >= kilo ? `${Math.round(count / kilo)} KB` : `${count} B`;
}
