import { drawnLate } from '#foundation/ui/late.ts';

/** The planned check-ins of the Assistant. Only its own page shows them, so their code comes after the first page. */
export const renderCheckInsSidebar = drawnLate(
  async () => (await import('./check-in-list.ts')).renderCheckInList,
);
