import { calledLate } from '#foundation/ui/late.ts';

/** Opens the settings of a column. */
export const openColumnSettings = calledLate(
  async () => (await import('./column-settings.ts')).openColumnSettings,
);
