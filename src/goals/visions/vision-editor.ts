import './vision-editor.css';
import { releaseImage } from '#cloud/image-store.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { storeAsWritten } from '#foundation/ui/fields.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { isBlankVision, visionPhotos } from '#plan/goals/visions.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { buildPillarLinker } from '#tasks/pillar-chips.ts';
import {
  type ItemWindow,
  openItemWindow,
  restoreForText,
  typedSince,
  windowRow,
  withTyped,
} from '#tasks/window/item-window.ts';
import { renderVisionPhotos, type VisionView } from './vision-photos.ts';

/** How the editor closes. 'keep' keeps a new vision unless it is empty, and 'dismiss' deletes it. */
type Closing = 'keep' | 'dismiss';

/** Closes the open editor. There is at most one. */
let closeOpened: ((way: Closing) => void) | undefined;

/** Closes the editor if it is open. Typed text is saved first. */
export function closeVisionEditor(way: Closing = 'keep'): void {
  closeOpened?.(way);
}

const titleSelector = '.vision-name';

/** Saves the text that was typed since the last save. */
function saveTyping(store: PlanStore, visionId: string, root: ParentNode): void {
  const title = root.querySelector<HTMLInputElement>(titleSelector);
  const description = root.querySelector<HTMLTextAreaElement>('.vision-note');
  if (!title || !description) return;
  const stored = () => recordById(store.data.pillarVisions, visionId);
  if (!stored()) restoreForText(store, visionId, description);
  const vision = stored();
  if (!vision) return;
  const typed = {
    title: typedSince(title)?.trim() ?? vision.title,
    description: withTyped(vision.description, description) ?? vision.description,
  };
  if (typed.title !== vision.title || typed.description !== vision.description) {
    store.updatePillarVision(vision.id, typed);
  }
}

function textFields({ title, description }: PillarVision, save: () => void): HTMLElement[] {
  const note = buildElement('textarea', {
    class: 'cmp-input vision-note',
    placeholder: 'What you want this part of your life to look like',
    'aria-label': 'Description',
    defaultValue: description,
  });
  const name = buildElement('input', {
    class: 'cmp-input vision-name',
    type: 'text',
    placeholder: 'Title',
    'aria-label': 'Title',
    autocomplete: 'off',
    defaultValue: title,
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      note.focus();
    },
  });
  for (const field of [name, note]) storeAsWritten(field, save);
  return [name, note];
}

const switches = [
  ['showTitle', 'Show title'],
  ['showDescription', 'Show description'],
  ['showOnBoard', 'Show on Vision board'],
] as const;

function fieldRows({ store, change }: VisionView, vision: PillarVision): HTMLElement[] {
  return [
    ...switches.map(([field, label]) => {
      const on = vision[field] !== false;
      return windowRow(label, buildSwitchSelect({ label, on, flip: () => change({ [field]: !on }) }));
    }),
    windowRow(
      'Linked to',
      buildPillarLinker(store, vision.pillarId, (pillarId) => change({ pillarId })),
    ),
  ];
}

interface VisionOpening {
  isNew?: boolean;
  focusTitle?: boolean;
}

/** Opens the editor for a vision. A new vision is deleted again if the person dismisses it or leaves it empty. */
export function openVisionEditor(
  store: PlanStore,
  visionId: string,
  { isNew = false, focusTitle = false }: VisionOpening = {},
): void {
  closeVisionEditor();
  const current = () => recordById(store.data.pillarVisions, visionId);
  if (!current()) return;
  let isStillNew = isNew;
  let window: ItemWindow | undefined;

  const card = `[data-pvision="${CSS.escape(visionId)}"] > button`;
  const close = (way: Closing) => {
    if (closeOpened !== close) return;
    closeOpened = undefined;
    window?.close();
    const vision = current();
    const isBlank = vision !== undefined && isBlankVision(vision);
    const isDiscarded = vision !== undefined && isStillNew && (way === 'dismiss' || isBlank);
    if (isDiscarded) {
      store.discard(() => store.deletePillarVision(visionId));
      for (const { imageId } of visionPhotos(vision)) releaseImage(imageId);
    }
    // After creating a vision, the focus goes to its card instead of the button that created it.
    else if (isNew) document.querySelector<HTMLElement>(card)?.focus({ preventScroll: true });
    if (isDiscarded && !isBlank) undoToast(store, 'Discarded');
  };
  const save = () => {
    isStillNew = false;
    close('keep');
  };
  const flush = () => {
    if (window) saveTyping(store, visionId, window.element);
  };
  const remove = () => {
    flush();
    closeOpened = undefined;
    store.deletePillarVision(visionId);
    window?.close();
    undoToast(store, 'Deleted');
  };

  const view: VisionView = {
    store,
    current,
    shownPhoto: new Signal(0),
    change(changes: Changes<PillarVision>) {
      flush();
      store.updatePillarVision(visionId, changes);
    },
  };
  const draw = (vision: PillarVision) => {
    const cross = makeButton('icon-btn tw-x', () => close('dismiss'), '×');
    cross.ariaLabel = 'Close';
    const photos = renderVisionPhotos(view, vision);
    const isPhone = isPhoneWidth();
    return [
      !isPhone && makeDiv('tw-main', photos),
      makeDiv(
        'tw-side',
        makeDiv('tw-head-acts', cross),
        makeDiv(
          'tw-side-in',
          makeDiv(
            'tw-fields',
            isPhone && photos,
            textFields(vision, storingShown(flush)),
            fieldRows(view, vision),
          ),
        ),
        makeDiv(
          'tw-foot',
          !isStillNew && makeButton('mini-btn tw-delete', remove, 'Delete'),
          makeButton('mini-btn is-main tw-save', save, 'Save'),
        ),
      ),
    ];
  };
  closeOpened = close;
  window = openItemWindow({
    className: 'is-vision',
    label: () => current()?.title || 'Vision',
    draw: () => {
      const vision = current();
      return vision && draw(vision);
    },
    flush: (window) => saveTyping(store, visionId, window),
    cancel: () => close('dismiss'),
    leave: () => close('keep'),
    onClose: () => close('keep'),
    home: card,
  });
  if (focusTitle) window.element.querySelector<HTMLElement>(titleSelector)?.focus();
}

/** Adds a vision to a pillar and opens it in the editor. */
export function addVisionAndEdit(store: PlanStore, pillarId: string): void {
  const { id } = store.addPillarVision(pillarId);
  openVisionEditor(store, id, { isNew: true, focusTitle: true });
}
