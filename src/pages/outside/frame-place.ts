import './frame-place.css';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { shortWebLabel } from '#foundation/web-addresses.ts';
import type { BlockSettingsContext } from '#pages/block-kinds.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { embedAddress } from '#plan/media/embed-addresses.ts';
import { attachEmbed } from './embed-layer.ts';
import { storedAddress } from './link-prompt.ts';

/** A page of another service in an iframe. */
export interface Frame {
  readonly title: string;
  readonly address: string;
  /** The features that the browser lets the page use, as in the iframe's `allow` attribute. */
  readonly allow: string;
  /** The iframe's `sandbox` attribute, for pages from any address. Players of known services have none. */
  readonly sandbox?: string;
}

function makeEmbedFrame({ title, address, allow, sandbox }: Frame): HTMLIFrameElement {
  const frame = buildElement('iframe', {
    title,
    loading: 'lazy',
    referrerPolicy: 'strict-origin-when-cross-origin',
    allow: `fullscreen; ${allow}`,
    onLoad: () => frame.classList.add('is-loaded'),
  });
  if (sandbox !== undefined) frame.setAttribute('sandbox', sandbox);
  // The address is set last, so that the attributes above apply from the start.
  const load = () => {
    frame.src = address;
  };
  load();
  if (!navigator.onLine) addEventListener('online', load, { once: true });
  return frame;
}

/** The address that the person entered for a block. */
export function givenAddress({ url }: BlockConfig): string {
  return typeof url === 'string' ? url : '';
}

/** The place of a frame on its page. The class sets its height. */
export function framePlace({ id, config }: Block, frame: Frame, className: string): HTMLDivElement {
  const place = makeDiv(className, shortWebLabel(embedAddress(givenAddress(config))));
  attachEmbed(place, `${id}|${frame.address}`, () => makeEmbedFrame(frame));
  return place;
}

/** The setting for the address of a block. */
export function addressRow(
  label: string,
  placeholder: string,
  { block, write }: BlockSettingsContext,
): HTMLElement {
  const field = textInput(placeholder, givenAddress(block.config));
  field.ariaLabel = label;
  field.inputMode = 'url';
  field.classList.add('embed-address');
  field.addEventListener('change', () => write({ url: storedAddress(field.value) }));
  return settingsRow(label, field, { wide: true });
}
