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
