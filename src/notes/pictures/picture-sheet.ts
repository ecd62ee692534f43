/*
 * Opens a sheet that asks for a picture and passes on either a trimmed https address or a chosen
 * file. Both ways close the sheet before they call anything else, and an address that doesn't fit
 * leaves it open with an error at the field.
 */
import './picture-sheet.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError, textInput } from '#foundation/ui/fields.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { pickImageFile } from './picture-files.ts';

export interface PictureSheetOptions {
  heading?: string;
  onLink: (address: string) => void;
  onFile: (file: File) => void;
}

/** Whether a text is an https address. */
export function isPictureLink(text: string): boolean {
  return /^https:\/\/\S+$/i.test(text.trim());
}

/** Asks for a picture: a web address or a file. */
export function openPictureSheet({ heading = 'Add a picture', onLink, onFile }: PictureSheetOptions): void {
  const field = textInput('https://… a picture’s web address');
  field.type = 'url';
  field.id = 'picture-link';
  const use = () => {
    if (!isPictureLink(field.value)) {
      showFieldError(field, 'That needs to start with https://');
      return;
    }
    // `close` is declared further down, which works because this runs on a press, after
    // `openSheet` has returned.
    close();
    onLink(field.value.trim());
  };
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    use();
  });
  const upload = () => {
    close();
    pickImageFile(onFile);
  };
  const close = openSheet({
    kind: 'picture-back',
    head: buildElement('h2', null, heading),
    body: makeDiv(
      'picture-sheet',
      buildElement('label', { class: 'picture-label', htmlFor: field.id }, 'Paste a link'),
      makeDiv('picture-link', makeDiv('picture-field', field), makeButton('mini-btn', use, 'Use link')),
      makeDiv('picture-or', 'or'),
      makeButton('mini-btn is-main', upload, 'Upload a photo'),
      buildElement('p', { class: 'picture-note' }, 'Links and photos show on every device.'),
    ),
    focus: field,
  });
}
