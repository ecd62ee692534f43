import { selectRow } from '#foundation/ui/setting-rows.ts';
import type { BlockContext, LateBlockKind } from '#pages/block-kinds.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { videoEmbedUrl } from '#plan/media/embed-addresses.ts';
import { addressRow, framePlace, givenAddress } from './frame-place.ts';
import { type AskedLink, renderLinkPrompt } from './link-prompt.ts';

const asked: AskedLink = {
  placeholder: 'Paste a YouTube or Vimeo link',
  fits: (text) => videoEmbedUrl(text) !== '',
  refusal: 'Use a YouTube or Vimeo link.',
};

const videoSizes = [
  { id: 'fill', label: 'Fill the row' },
  { id: 'wide', label: 'Auto (16:9)' },
  { id: 'small', label: 'Small' },
  { id: 'medium', label: 'Medium' },
  { id: 'large', label: 'Large' },
] as const;

const sizeOf = ({ size }: BlockConfig) => videoSizes.find(({ id }) => id === size)?.id ?? 'wide';

const allow =
  'accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture; web-share';

function renderVideoBlock(context: BlockContext): HTMLElement {
  const { block } = context;
  const address = videoEmbedUrl(givenAddress(block.config));
  if (!address) return renderLinkPrompt(context, asked);
  const frame = { title: 'Video', address, allow };
  return framePlace(block, frame, `embed-video is-${sizeOf(block.config)}`);
}

/** A player for a video from a video service. */
export const videoBlock: LateBlockKind = {
  draw: renderVideoBlock,
  needsSetup: ({ config }) => !videoEmbedUrl(givenAddress(config)),
  settings: (context) => ({
    content: addressRow('Link', 'YouTube or Vimeo link', context),
    display: selectRow('Size', sizeOf(context.block.config), videoSizes, (size) => context.write({ size })),
  }),
};
