import './embed-layer.css';
import { makeDiv } from '#foundation/ui/element.ts';

// A frame that is taken out of the document loads anew, and a video in it begins again. So frames stand in a layer over
// the page, each above its place on it, which may be drawn as often as it likes.

interface Embed {
  readonly wrapper: HTMLElement;
  /** The places that were drawn for it: a preview may hold one beside the page. */
  anchors: HTMLElement[];
  /** Since when there has been none of them. */
  lostAt: number | undefined;
  /** How it was placed last; empty until it is seen for the first time, and loads. */
  placed: string;
}

interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** How long a frame waits for its place to be drawn again. */
const graceMs = 800;

const embeds = new Map<string, Embed>();
let layer = makeDiv('embed-layer');
let isFollowing = false;

/** Keeps a frame over a place on the page: the one of that key, or a new one. */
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
  // All is measured before anything is moved, or the browser would lay out the page once for each frame.
  const moves = [...embeds].map(([key, embed]) => ({ key, embed, style: styleOf(embed) }));
  for (const { key, embed, style } of moves) {
    const { wrapper, anchors } = embed;
    if (style && style !== embed.placed) {
      wrapper.style.cssText = style;
      wrapper.hidden = false;
      embed.placed = style;
    }
    // It keeps its size, and with that the place to which the person has scrolled in it.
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

/** How a frame is placed now; an empty text hides it. */
function styleOf({ anchors }: Embed): string {
  // What takes no input is the picture of a page, and shows none.
  const anchor = anchors.findLast((each) => each.isConnected && !each.closest('[inert]'));
  return anchor ? positionEmbed(anchor) : '';
}

const common = (one: Box, other: Box): Box => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
});

/** The style that puts a frame over its place, cut to what the page shows of that; empty when that is nothing. */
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
