import './notebook-header.css';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { type GlyphPickerOptions, makeGlyphButton } from '#foundation/ui/glyph-picker.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { notebookGlyph } from '#shell/notebook-glyph.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { notebookPieces } from './notebook-pieces.ts';

/** An open notebook. */
export interface NotebookPlace {
  store: PlanStore;
  notebook: Notebook;
  /** How it is shown. This can differ from the notebook's own setting, because a link always opens the page view. */
  view: NonNullable<Notebook['view']>;
  go: ShellHooks['go'];
}

/** The two views of a notebook. */
const views = [
  { id: 'cards', label: 'Cards' },
  { id: 'pages', label: 'Pages' },
] as const;

/** The colour of a notebook, or a neutral one if none was chosen. */
export function notebookColour({ hue }: Pick<Notebook, 'hue'>): string {
  return hue === undefined ? 'var(--accent-dim)' : hueColor(hue);
}

/** Changes a notebook, as one step to undo. */
export function changeNotebook(
  { store, notebook }: Pick<NotebookPlace, 'store' | 'notebook'>,
  label: string,
  changes: Changes<Notebook>,
): void {
  store.batch(label, () => store.updateNotepad(notebook.id, changes));
}

/** The options for choosing the icon and colour of a notebook. */
function notebookGlyphOptions(place: Pick<NotebookPlace, 'store' | 'notebook'>): GlyphPickerOptions {
  const { glyph, hue } = place.notebook;
  return {
    value: glyph,
    hue,
    hueNone: 'No color',
    onPick: (picked) => changeNotebook(place, 'Changed the icon', { glyph: picked }),
    onHue: (picked) => changeNotebook(place, 'Changed the color', { hue: picked ?? undefined }),
  };
}

/** A menu for choosing the view of a notebook. It also switches to that view. */
export function notebookViewSelect({ store, notebook, view: shown, go }: NotebookPlace): HTMLSelectElement {
  return selectControl('View', shown, views, (view) => {
    changeNotebook({ store, notebook }, 'Changed the view', { view });
    go(...notebookRoute({ id: notebook.id, view }));
  });
}

/** The key of the settings window of a notebook. */
export const notebookSettingsKey = (id: string): string => `notebook:${id}`;

/** The header of a notebook in both views: its name, the view menu, and its links. */
export function notebookHeader(place: NotebookPlace, openSettings: () => void): Child[] {
  const { store, notebook } = place;
  const { id, name } = notebook;
  const rename = (typed: string) => changeNotebook(place, 'Renamed a notebook', { name: typed });
  const settings = makeButton('icon-btn', openSettings, buildIcon(iconPaths.gear, 18));
  settings.title = settings.ariaLabel = `${name} Settings`;
  settings.classList.toggle('on', isSideWindowOpen(notebookSettingsKey(id)));
  return [
    buildElement(
      'header',
      { class: 'nb-head' },
      makeGlyphButton('nb-glyph', notebookGlyph(notebook, 22), notebookGlyphOptions(place)),
      buildElement('h1', { class: 'page-title' }, renameableLabel(name, 'nb-name', rename)),
      makeDiv('nb-head-acts', notebookViewSelect(place), settings),
    ),
    notebookPieces.renderLinkedStrip(store, id),
  ];
}
