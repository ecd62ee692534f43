import type { IconName } from '#foundation/ui/icons.ts';

export type ModeId = 'orvane' | 'do' | 'notes' | 'calendar' | 'coach';

/** An area of the application, between which the rail switches. */
export interface Mode {
  readonly id: ModeId;
  readonly label: string;
  readonly icon: IconName;
  /** The page with which the mode opens, unless the person has put another one first. */
  readonly home: string;
}

/** The modes in their default order. */
export const modeTable: readonly Mode[] = [
  { id: 'orvane', label: 'Orvane', icon: 'tabOrvane', home: 'orvhome' },
  { id: 'do', label: 'Do', icon: 'tabDo', home: 'today' },
  { id: 'notes', label: 'Notes', icon: 'tabNotes', home: 'notes' },
  { id: 'calendar', label: 'Calendar', icon: 'today', home: 'calendar' },
  { id: 'coach', label: 'Assistant', icon: 'assistant', home: 'chat' },
];

const pagesOfMode: Readonly<Record<ModeId, string>> = {
  orvane: 'vision pillars pillar balance goals blueprint planhome planner orvhome',
  do:
    'dashboard today week views blocks projects dailyplan looseends someday reviewnow habitreview huddle ' +
    'matrix backburner recaps released belt tasks habits goal project list newboard shared folder tags trash',
  notes: 'notes notepads notepad',
  calendar: 'calendar',
  coach: 'chat',
};

const modeByPage: ReadonlyMap<string, ModeId> = new Map(
  modeTable.flatMap(({ id }) => pagesOfMode[id].split(' ').map((page) => [page, id] as const)),
);

/** The mode of a page. Undefined for settings, help and the account page. */
export function modeOfPage(page: string): ModeId | undefined {
  return modeByPage.get(page);
}
