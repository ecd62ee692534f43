import './attachment-viewer.css';
import { loadImageUrl } from '#cloud/image-store.ts';
import type { Attachment } from '#foundation/basic-types.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { onPressBeside } from '#foundation/ui/pointer-press.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { pictureLoading, unshowable } from '#notes/pictures/stored-image.ts';
import { isPdf } from './attachments.ts';

/** Shows an attached picture or PDF file above everything else. */
export function openAttachmentViewer(attachment: Attachment): void {
  const { name, imageId } = attachment;
  const isDocument = isPdf(attachment);
  const download = buildElement('a', { class: 'mini-btn', download: name }, 'Download');
  const apart = buildElement('a', { class: 'mini-btn', target: '_blank', rel: 'noopener' }, 'Open');
  // Phones can't show a PDF file within a page, so there it is only a link.
  const inFrame = isDocument && !isPhoneWidth();
  const shown = inFrame
    ? buildElement('iframe', { class: 'attachment-page', title: name })
    : !isDocument && buildElement('img', { class: 'attachment-picture', alt: name });
  const isApart = isDocument && !inFrame;

  const closeButton = makeButton('icon-btn', () => opened.close(), '×');
  closeButton.ariaLabel = 'Close';
  const loading = pictureLoading();
  const stage = makeDiv('attachment-stage', shown, isApart && apart, loading);
  const viewer = buildElement(
    'div',
    { class: 'attachment-viewer', role: 'dialog', 'aria-modal': 'true', 'aria-label': name, tabIndex: -1 },
    makeDiv(
      'attachment-head',
      makeDiv('attachment-name one-line', name),
      inFrame && apart,
      download,
      closeButton,
    ),
    stage,
  );
  const opened = openWindow({ box: viewer, backdrop: viewer, kind: 'attachment' });
  onPressBeside(stage, opened.close);

  const say = (text: string) => stage.replaceChildren(makeDiv('attachment-missing', text));
  if (!isDocument && shown) shown.addEventListener('error', () => say(unshowable));
  void loadImageUrl(imageId).then((address) => {
    loading.remove();
    if (!address) {
      say('Not on this device');
      return;
    }
    if (shown) shown.src = address;
    download.href = apart.href = address;
  });
}
