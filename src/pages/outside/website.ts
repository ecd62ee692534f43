import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import type { BlockContext, LateBlockKind } from '#pages/block-kinds.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { embedAddress } from '#plan/media/embed-addresses.ts';
import { addressRow, framePlace, givenAddress } from './frame-place.ts';
import { type AskedLink, renderLinkPrompt } from './link-prompt.ts';

const asked: AskedLink = {
  placeholder: 'Paste a web address',
  fits: (text) => embedAddress(text) !== '',
  refusal: 'That is not a web address.',
};

const heights = [
  { id: '0', label: 'Fill the row' },
  { id: '320', label: 'Small' },
  { id: '480', label: 'Medium' },
  { id: '640', label: 'Large' },
  { id: '800', label: 'Extra large' },
] as const;

const heightOf = ({ height }: BlockConfig) =>
  typeof height === 'number' && Number.isFinite(height) ? height : 480;

const sandbox = 'allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox';

/**
 * The restrictions for a website in its frame. A page from the application's own origin could reach the plan, so it
 * must not keep its origin.
 */
function sandboxFor(address: string): string {
  return new URL(address).origin === location.origin ? sandbox : `${sandbox} allow-same-origin`;
}

function renderWebsiteBlock(context: BlockContext): HTMLElement {
  const { block } = context;
  const address = embedAddress(givenAddress(block.config));
  if (!address) return renderLinkPrompt(context, asked);
  const frame = { title: 'Website', address, allow: 'clipboard-write', sandbox: sandboxFor(address) };
  const place = framePlace(block, frame, 'embed-site');
  const height = heightOf(block.config);
  if (height > 0) place.style.height = `${height}px`;
  return makeDiv(
    height > 0 ? 'embed-body' : 'embed-body is-filling-row',
    place,
    buildElement(
      'a',
      {
        class: 'text-btn embed-open',
        href: address,
        target: '_blank',
        rel: 'noopener noreferrer',
        title: 'Some sites block being shown inside another page. Open it in a new tab instead.',
      },
      'Open ↗',
    ),
  );
}

/** A website in a frame. */
export const websiteBlock: LateBlockKind = {
  draw: renderWebsiteBlock,
  needsSetup: ({ config }) => !embedAddress(givenAddress(config)),
  settings: (context) => ({
    content: addressRow('Web address', 'https://…', context),
    display: selectRow('Height', String(heightOf(context.block.config)), heights, (height) =>
      context.write({ height: Number(height) }),
    ),
  }),
};
