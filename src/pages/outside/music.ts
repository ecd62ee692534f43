/*
 * Shows a music player in an iframe, or a prompt for a link while there is none to play.
 * `musicEmbed` settles both: the same check accepts typed text, picks the player and tells whether
 * the block still needs setup.
 */
import { selectRow } from '#foundation/ui/setting-rows.ts';
import type { BlockContext, LateBlockKind } from '#pages/block-kinds.ts';
import { musicEmbed } from '#plan/media/embed-addresses.ts';
import { addressRow, framePlace, givenAddress } from './frame-place.ts';
import { type AskedLink, renderLinkPrompt } from './link-prompt.ts';

const asked: AskedLink = {
  placeholder: 'Paste a Spotify link',
  fits: (text) => musicEmbed(text) !== undefined,
  refusal: 'Use a Spotify song, album, playlist or podcast link.',
};

const sizes = [
  { id: 'full', label: 'Full' },
  { id: 'compact', label: 'Compact' },
] as const;

const allow = 'autoplay; clipboard-write; encrypted-media; picture-in-picture';

function renderMusicBlock(context: BlockContext): HTMLElement {
  const { block } = context;
  // The settings can store text that is no music link, so the prompt also appears for an address
  // that cannot be played, not just for an empty one.
  const player = musicEmbed(givenAddress(block.config));
  if (!player) return renderLinkPrompt(context, asked);
  // The size can only shrink a tall player. One that is not tall stays low even with `full`.
  const isTall = player.isTall && block.config.size !== 'compact';
  const frame = { title: 'Music', address: player.url, allow };
  return framePlace(block, frame, isTall ? 'embed-music is-tall' : 'embed-music');
}

/** A player for music from a streaming service. */
export const musicBlock: LateBlockKind = {
  draw: renderMusicBlock,
  needsSetup: ({ config }) => !musicEmbed(givenAddress(config)),
  settings: (context) => ({
    content: addressRow('Link', 'Spotify link', context),
    display: selectRow('Size', context.block.config.size === 'compact' ? 'compact' : 'full', sizes, (size) =>
      context.write({ size }),
    ),
  }),
};
