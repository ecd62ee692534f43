import './item-attachments.css';
import type { Attachment } from '#foundation/basic-types.ts';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { isFileDrag } from '#foundation/ui/file-drops.ts';
import { part } from '#foundation/ui/parts.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';
import { glideTo } from '#foundation/ui/reduced-motion.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { pictureElement, showStoredImage } from '#notes/pictures/stored-image.ts';
import { isField } from '#shell/typing.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type AttachmentTarget, registerTaskParts } from '#tasks/task-parts.ts';
import { openAttachmentViewer } from './attachment-viewer.ts';
import {
  attachableTypes,
  attachFiles,
  attachmentsOf,
  isAttachable,
  isPdf,
  removeAttachment,
} from './attachments.ts';

function attachmentFace(attachment: Attachment): HTMLElement {
  const { name, imageId } = attachment;
  if (isPdf(attachment))
    return makeSpan('att-file', makeSpan('att-badge', 'PDF'), makeSpan('att-name', name));
  const image = pictureElement(name);
  const face = makeSpan('att-picture', image);
  showStoredImage(image, imageId, 'Not on this device', (text) =>
    setChildren(face, makeSpan('att-says', text)),
  );
  return face;
}

/** The attached files of a task or note, for viewing and removing them. */
export function renderAttachmentStrip(store: PlanStore, target: AttachmentTarget): HTMLElement {
  const drawFile = (attachment: Attachment) => {
    const { name } = attachment;
    const open = makeButton('att-open', () => openAttachmentViewer(attachment), attachmentFace(attachment));
    open.title = name;
    const removeIt = () => removeAttachment(store, target, attachment);
    const remove = removeButton(`Remove ${name}`, removeIt, { className: 'att-x' });
    return makeDiv('att', open, remove);
  };
  // A part of its own, even without files, so that a pasted picture appears while the person is writing beside it.
  return part(`files ${target.id}`, () => makeDiv('att-strip', attachmentsOf(store, target).map(drawFile)));
}

/**
 * Scrolls to the file that was attached last. In a window the files are below the text, so they may be out of sight,
 * and it would seem that nothing had happened.
 */
function showNewest(): void {
  afterTwoFrames(() => glideTo([...document.querySelectorAll('.att-strip > .att')].at(-1), 'nearest'));
}

/** The button for choosing files to attach. */
export function attachButton(
  store: PlanStore,
  target: AttachmentTarget,
  className = 'mini-btn',
  face: Child = 'Add attachment',
): HTMLButtonElement {
  const attach = async (files: readonly File[]) => {
    if (await attachFiles(store, target, files)) showNewest();
  };
  const pick = () => pickFiles(attachableTypes, true, (files) => void attach(files));
  const button = makeButton(className, pick, face);
  button.title = 'Add a picture or PDF. You can also paste a screenshot or drop files here.';
  return button;
}

/** A section with the attached files of a task or note, and a button for adding more. */
export function attachmentsSection(store: PlanStore, target: AttachmentTarget): HTMLElement {
  return buildElement(
    'section',
    { class: 'tw-part' },
    buildElement('h3', { class: 'tw-head3' }, 'Attachments'),
    renderAttachmentStrip(store, target),
    attachButton(store, target, 'add-btn', '📎 Attach'),
  );
}

/**
 * Whether words are pasted where one writes. Spreadsheets and word processors add a picture of what was copied to its
 * words. A copied file has its name as words, but without any formatting.
 */
const isPastedText = ({ target, clipboardData }: ClipboardEvent): boolean =>
  isField(target) &&
  Boolean(clipboardData?.types.includes('text/html') && clipboardData.getData('text/plain').trim());

/** Attaches files that are dropped on elements or pasted into them. */
export function bindAttachmentDrop(
  elements: readonly HTMLElement[],
  store: PlanStore,
  target: AttachmentTarget,
): void {
  const take = (event: Event, files: readonly File[]) => {
    event.preventDefault();
    event.stopPropagation();
    void attachFiles(store, target, files).then((hasAdded) => hasAdded && showNewest());
  };
  for (const element of elements) {
    // On the capture phase, because the editors inside would otherwise only paste the text.
    element.addEventListener(
      'paste',
      (event) => {
        const files = [...(event.clipboardData?.files ?? [])];
        if (files.some(isAttachable) && !isPastedText(event)) take(event, files);
      },
      true,
    );
    element.addEventListener(
      'drop',
      (event) => isFileDrag(event) && take(event, [...(event.dataTransfer?.files ?? [])]),
      true,
    );
    element.addEventListener('dragover', (event) => {
      if (!isFileDrag(event)) return;
      event.preventDefault();
      event.stopPropagation();
    });
  }
}

registerTaskParts({ attachments: attachmentsSection, acceptFiles: bindAttachmentDrop });
