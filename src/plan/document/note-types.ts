import type { Attachment, IsoTime, ItemLink } from '#foundation/basic-types.ts';
import type { Comment, HistoryEntry, SharedText } from './history-types.ts';
import type { StoredSketch } from './sketch-types.ts';

/** A note; one with a `notebookId` is a page of that notebook. */
export interface Note {
  id: string;
  title: string;
  /** Plain text; the twin of `html` where there is one. */
  body: string;
  html?: string;
  type?: string;
  colour?: string;
  /** Always equal to `starred`. */
  pinned?: boolean;
  starred?: boolean;
  attachedToType?: 'list' | 'goal' | 'project' | 'pillar' | 'task' | null;
  attachedToId?: string | null;
  notebookId?: string;
  sectionId?: string;
  pageOrder?: number;
  /** The column of its board that it is in, and the swimlane, which is a row that crosses the columns. */
  laneId?: string | null;
  bandId?: string | null;
  pillarId?: string | null;
  pillarIds?: string[];
  links?: ItemLink[];
  tags?: string[];
  imageId?: string;
  imageUrl?: string;
  sketches?: readonly StoredSketch[];
  attachments?: Attachment[];
  comments?: Comment[];
  history?: HistoryEntry[];
  /** Share id to the latest revision, written there by somebody else, that this note already includes. */
  sharedSeen?: Record<string, number>;
  /** Share id to the text there from which that of this note has gone on. Sent ones that may be lost follow. */
  sharedTexts?: Record<string, SharedText[]>;
  createdBy?: 'coach';
  createdAt: IsoTime;
  updatedAt?: IsoTime;
  /** Never set here, where a deleted note leaves the plan. Other programs may mark one as deleted with it. */
  deletedAt?: IsoTime;
}

/** A section of a notebook. */
export interface NotebookSection {
  id: string;
  name: string;
  hue?: number;
}

/** A notebook of sections with pages. */
export interface Notebook {
  id: string;
  name: string;
  glyph?: string;
  hue?: number;
  sections: NotebookSection[];
  order: number;
  view?: 'cards' | 'pages';
  layout?: 'side' | 'top';
  look?: { paper?: string; size?: string; font?: string };
  secluded?: true;
  pillarId?: string | null;
  pillarIds?: string[];
  links?: ItemLink[];
  tags?: string[];
  spaceId?: string;
  hideIn?: string[];
  createdAt: IsoTime;
  updatedAt?: IsoTime;
}
