/*
 * Shows a picture that is stored on the device or loaded from a web address, and asks for one
 * while there is none. The form, the picture sheet and the settings all end in `changePicture`,
 * which writes the image id and the address together, so that one source replaces the other. Every
 * reader of the config goes through `pictureSettings` first, which fills in defaults. The id wins
 * over the address when the block is drawn.
 */
import './picture.css';
import { releaseImage, saveImage } from '#cloud/image-store.ts';
import { makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { memo, standingDiv } from '#foundation/ui/parts.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { bindImageFileDrop, pickImageFile } from '#notes/pictures/picture-files.ts';
import { openPictureSheet } from '#notes/pictures/picture-sheet.ts';
import { pictureElement, showStoredImage } from '#notes/pictures/stored-image.ts';
import type {
  BlockContext,
  BlockSettingsContext,
  BlockSettingsRows,
  ConfigWriter,
  LateBlockKind,
} from '#pages/block-kinds.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { quietText } from './empty-block-text.ts';

const fits = [
  { id: 'cover', label: 'Fill the box' },
  { id: 'contain', label: 'Show all of it' },
] as const;

/**
 * The ids are text for the select row, while the config holds numbers. The settings convert them
 * on each pick, because `pictureSettings` ignores a height that is text.
 */
const heights = [
  { id: '-1', label: 'Fill the box' },
  { id: '0', label: 'Auto' },
  { id: '160', label: 'Small' },
  { id: '240', label: 'Medium' },
  { id: '360', label: 'Large' },
  { id: '520', label: 'Extra large' },
] as const;

const places = [
  { id: 'center', label: 'Center' },
  { id: 'top', label: 'Top' },
  { id: 'bottom', label: 'Bottom' },
] as const;

/**
 * Missing values, values of another type and mere spaces all become an empty string, which the
 * rest of the code treats as unset.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** The settings of a picture block, with defaults for missing or invalid ones. */
function pictureSettings({ imageId, url, fit, height, place, caption }: BlockConfig) {
  // Choices that are not in the lists fall back too. For example, `fit: 'stretch'` gives `cover`,
  // and a height of `'240'` gives -1 because it is not a number.
  return {
    imageId: textOf(imageId),
    url: textOf(url),
    fit: fits.find(({ id }) => id === fit)?.id ?? 'cover',
    // In pixels. 0 keeps the picture's own proportions, and a negative value fills the block.
    height: typeof height === 'number' && Number.isFinite(height) ? height : -1,
    place: places.find(({ id }) => id === place)?.id ?? 'center',
    caption: textOf(caption),
  };
}

const hasPicture = ({ config }: Pick<BlockContext['block'], 'config'>) => {
  const { imageId, url } = pictureSettings(config);
  return Boolean(imageId || url);
};

/**
 * Changes or removes the picture of a block. The file of the old one is kept for a while, for copies of the block and
 * for Undo.
 */
function changePicture(write: ConfigWriter, picture: { imageId?: string; url?: string }): void {
  // Passing a function lets the old image id come from the config as it is at the time of writing,
  // not from when the block was drawn.
  write((stored) => {
    const { imageId } = pictureSettings(stored);
    // Setting the same image again must not release the file that the block still uses.
    if (imageId !== picture.imageId) releaseImage(imageId);
    // Both keys are written each time. If a new address left the old id in place, the block would
    // go on showing the stored file.
    return { imageId: picture.imageId ?? null, url: picture.url ?? null };
  });
}

const isWebAddress = (text: string) => /^https?:\/\/\S+$/i.test(text);

/** The ways in which a picture gets into a block of a page, in the place of a `former` one. */
function pictureTakers(saveConfig: ConfigWriter, former?: { imageId: string; url: string }) {
  const change = (picture: { imageId?: string; url?: string }) => changePicture(saveConfig, picture);
  return {
    takeLink: (url: string) => change({ url }),
    async takeFile(file: File): Promise<void> {
      // The block changes only after the file has been saved and has an id. Without an id it keeps
      // the picture it had.
      const imageId = await saveImage(file, former);
      if (imageId) change({ imageId });
    },
  };
}

/**
 * Asks for a picture: a web address, or a file that is chosen, dropped or pasted. The form and its text are kept
 * through redraws of the page.
 */
const pictureForm = memo(
  (blockId) => blockId,
  (_blockId: string, saveConfig: ConfigWriter): HTMLElement => {
    const fill = (form: HTMLElement) => {
      // There is no former picture to pass on, as the form appears only in a block without one.
      const { takeLink, takeFile } = pictureTakers(saveConfig);
      const field = textInput('Paste a picture’s web address (https://…)');
      field.ariaLabel = 'Web address of a picture';
      field.inputMode = 'url';
      // Text that is not yet an address stays in the field and nothing is written, so the person
      // can correct it.
      const takeTyped = () => {
        const typed = field.value.trim();
        if (isWebAddress(typed)) takeLink(typed);
      };
      field.addEventListener('change', takeTyped);

      const upload = makeButton(
        'picture-upload',
        () => pickImageFile((file) => void takeFile(file)),
        makeDiv('picture-upload-name', 'or upload a photo'),
        makeDiv('picture-upload-ways', 'Click, drop a file, or paste one'),
      );
      upload.title = 'Upload a photo';
      form.append(makeDiv('picture-form-name', 'Add a picture'), field, upload);
      bindImageFileDrop(upload, takeFile);
      // Listens on the whole form, so a paste into the address field arrives here as well. Only
      // the first image file is taken. A paste without one returns before `preventDefault`, which
      // lets a copied address go into the field as usual.
      form.addEventListener('paste', (event) => {
        const [file] = [...(event.clipboardData?.files ?? [])].filter(({ type }) =>
          type.startsWith('image/'),
        );
        if (!file) return;
        event.preventDefault();
        void takeFile(file);
      });
    };
    return standingDiv('picture-form', undefined, fill);
  },
);

/** A picture from the device or the web. */
function renderPictureBlock(context: BlockContext): HTMLElement {
  const { block, saveConfig } = context;
  // Without `saveConfig` the block cannot be changed, so a plain line takes the place of the form.
  if (!hasPicture(block)) {
    return saveConfig ? pictureForm(block.id, saveConfig) : quietText('No picture yet');
  }
  const { imageId, url, fit, height, place, caption } = pictureSettings(block.config);
  const image = pictureElement(caption || 'A picture on this list');
  // The sign of the height picks the class: negative fills the block, 0 keeps the picture's
  // proportions. A positive one gets neither and is set in pixels just below, so 240 becomes
  // `240px`.
  const frame = makeDiv(
    ['picture-frame', `is-${fit}`, height < 0 && 'is-filling', height === 0 && 'is-natural']
      .filter(Boolean)
      .join(' '),
  );
  if (height > 0) frame.style.height = `${height}px`;

  const change = (label: string) => {
    if (!saveConfig) return undefined;
    // Hands over the picture being replaced, so that `saveImage` receives it along with the new
    // file.
    const { takeLink, takeFile } = pictureTakers(saveConfig, { imageId, url });
    const ask = () =>
      openPictureSheet({
        heading: 'Change the picture',
        onLink: takeLink,
        onFile: (file) => void takeFile(file),
      });
    const button = makeButton('mini-btn picture-change', ask, label);
    button.title = 'Choose a different picture';
    return button;
  };
  // The text takes the place of the image in the frame. The image element itself lives on in the
  // closure, which is what allows `load` to put it back.
  const say = (text: string, button?: HTMLElement) => {
    frame.classList.add('is-missing');
    setChildren(frame, quietText(text), button);
  };
  // The image goes into the frame first and is filled by `showStoredImage`. If that reports a
  // problem, the text is compared with `missing` to choose the button: a file absent from this
  // device can be added here, other problems offer a change.
  if (imageId) {
    setChildren(frame, image, change('Change'));
    const missing =
      'This picture was added on another device. Pictures you upload stay on the device you added them from for now — a link travels everywhere.';
    showStoredImage(image, imageId, missing, (text) =>
      say(text, change(text === missing ? 'Add it here' : 'Change')),
    );
  } else {
    // Undoes what `say` did to the frame before it sets the address, which starts loading again
    // even if the address is the same.
    const load = () => {
      frame.classList.remove('is-missing');
      setChildren(frame, image, change('Change'));
      image.src = url;
    };
    // A failed link is tried again when the browser reports that it is online. The listener goes
    // after one use, and a retry that fails sets up the next one.
    image.addEventListener('error', () => {
      say('That link did not load a picture. Change it in Block Settings.');
      addEventListener('online', load, { once: true });
    });
    load();
  }
  return makeDiv(`picture is-${place}`, frame, caption && makeDiv('picture-caption', caption));
}

function settings({ store, block, write }: BlockSettingsContext): BlockSettingsRows {
  const { url, fit, height, place, caption } = pictureSettings(block.config);
  const captionField = textInput('A line under the picture (optional)', caption);
  captionField.ariaLabel = 'Caption';
  captionField.addEventListener('change', () => write({ caption: captionField.value.trim() }));
  const addressField = textInput('https://… (instead of an upload)', url);
  addressField.ariaLabel = 'Web address';
  addressField.addEventListener('change', () => {
    const typed = addressField.value.trim();
    // Clearing the field removes the address alone and leaves an uploaded picture in place. A
    // valid address replaces either kind, and other text writes nothing.
    if (!typed) write({ url: null });
    else if (isWebAddress(typed)) changePicture(write, { url: typed });
  });
  // An empty object sets both the image id and the address to `null`.
  const remove = () => changeWithUndo(store, 'Removed the picture', () => changePicture(write, {}));
  // While a page is being arranged, the block itself takes no pictures.
  const upload = () => pickImageFile((file) => void pictureTakers(write).takeFile(file));
  // The row for uploading and the row for removing exclude each other, since both depend on
  // `hasPicture`.
  return {
    content: [
      !hasPicture(block) && settingsRow('Picture', makeButton('mini-btn', upload, 'Upload a photo')),
      selectRow('Fit', fit, fits, (picked) => write({ fit: picked })),
      selectRow('Height', String(height), heights, (picked) => write({ height: Number(picked) })),
      selectRow('Position', place, places, (picked) => write({ place: picked })),
      settingsRow('Caption', captionField),
      settingsRow('Web address', addressField),
      hasPicture(block) &&
        settingsRow('Picture', makeButton('mini-btn is-danger', remove, 'Remove the picture')),
    ],
  };
}

export const pictureBlock: LateBlockKind = {
  draw: renderPictureBlock,
  needsSetup: (block) => !hasPicture(block),
  settings,
};
