import './embed-layer.css';
import { makeDiv } from '#foundation/ui/element.ts';

// An iframe reloads when it is removed from the document, which would restart a video in it. So iframes are not part of
// the page but of a layer above it. Each iframe is kept over its place on the page, which can be redrawn freely.

interface Embed {
  readonly wrapper: HTMLElement;
  /** The places on the page that were drawn for this frame. There can be several, because a preview has one as well. */
  anchors: HTMLElement[];
  /** Since when none of the places is on the page any more. */
  lostAt: number | undefined;
  /** The style that was last applied. Empty until the frame is in sight for the first time, which is when it loads. */
  placed: string;
}

interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** How long a frame stays after its place has gone, in case a redraw brings the place back. */
const graceMs = 800;

const embeds = new Map<string, Embed>();
let layer = makeDiv('embed-layer');
let isFollowing = false;

/** Shows a frame over a place on the page. An existing frame with the same key is used again. */
export function attachEmbed(anchor: HTMLElement, key: string, makeFrame: () => HTMLIFrameElement): void {
  anchor.classList.add('embed-anchor');
  if (!layer.isConnected) {
    layer = makeDiv('embed-layer', [...layer.children]);
    document.body.append(layer);
  }
  let embed = embeds.get(key);
  if (!embed) {
    embed = { wrapper: makeDiv('embed', makeFrame()), anchors: [], lostAt: undefined, placed: '' };
    embed.wrapper.hidden = true;
    layer.append(embed.wrapper);
    embeds.set(key, embed);
  }
  embed.anchors = [...embed.anchors.filter(({ isConnected }) => isConnected), anchor];
  embed.lostAt = undefined;
  if (isFollowing) return;
  isFollowing = true;
  requestAnimationFrame(follow);
}

function follow(now: number): void {
  // All positions are measured before any frame is moved. Otherwise the browser would compute the layout once per
  // frame.
  const moves = [...embeds].map(([key, embed]) => ({ key, embed, style: styleOf(embed) }));
  for (const { key, embed, style } of moves) {
    const { wrapper, anchors } = embed;
    if (style && style !== embed.placed) {
      wrapper.style.cssText = style;
      wrapper.hidden = false;
      embed.placed = style;
    }
    // A hidden frame keeps its size, and with it the scroll position of the page inside.
    wrapper.style.visibility = style ? 'visible' : 'hidden';
    if (anchors.some(({ isConnected }) => isConnected)) {
      embed.lostAt = undefined;
      continue;
    }
    embed.lostAt ??= now;
    if (now - embed.lostAt <= graceMs) continue;
    wrapper.remove();
    embeds.delete(key);
  }
  isFollowing = embeds.size > 0;
  if (isFollowing) requestAnimationFrame(follow);
}

/** The style that puts a frame in its place, or an empty string to hide it. */
function styleOf({ anchors }: Embed): string {
  // Inert places belong to previews, where no frames are shown.
  const anchor = anchors.findLast((each) => each.isConnected && !each.closest('[inert]'));
  return anchor ? positionEmbed(anchor) : '';
}

const common = (one: Box, other: Box): Box => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
});

/** The style that puts a frame over its place, clipped to the visible part. Empty if no part is visible. */
function positionEmbed(anchor: HTMLElement): string {
  const { left, top, right, bottom, width, height } = anchor.getBoundingClientRect();
  let seen: Box = common(
    { left, top, right, bottom },
    { left: 0, top: 0, right: innerWidth, bottom: innerHeight },
  );
  for (let box = anchor.parentElement; box && box !== document.body; box = box.parentElement) {
    if (getComputedStyle(box).overflow !== 'visible') seen = common(seen, box.getBoundingClientRect());
  }
  if (seen.right <= seen.left || seen.bottom <= seen.top) return '';
  const insets = [seen.top - top, right - seen.right, bottom - seen.bottom, seen.left - left];
  const cut = insets.map((inset) => `${Math.max(0, inset)}px`).join(' ');
  return `transform: translate(${left}px, ${top}px); width: ${width}px; height: ${height}px; clip-path: inset(${cut});`;
}
