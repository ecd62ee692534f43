import { buildConfig } from '#foundation/build-settings.ts';
import { readReferences } from '#foundation/character-references.ts';
import { safeLink } from '#foundation/safe-link.ts';

const frameSource = /<iframe\b[^<>]*?\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)')/i;
const bareAddress = /^[\w-]+(\.[\w-]+)+(\/.*)?$/;

/**
 * The address that a pasted text means, or an empty text. The text can be a full address, one without "https://", or
 * the embed code that websites offer.
 */
export function embedAddress(text: string): string {
  const [, double, single] = frameSource.exec(text) ?? [];
  const source = double ?? single;
  const typed = (source === undefined ? text : readReferences(source)).trim();
  if (/^https?:\/\//i.test(typed)) return safeLink(typed) ? typed : '';
  return bareAddress.test(typed) ? `https://${typed}` : '';
}

function readAddress(text: string): { host: string; path: string; query: URLSearchParams } | undefined {
  const address = safeLink(embedAddress(text));
  if (!address) return undefined;
  const { hostname, pathname, searchParams } = new URL(address);
  return { host: hostname.replace(/^(www|m)\./, ''), path: pathname, query: searchParams };
}

const shortHost = 'youtu.be';
const youtubeHosts = ['youtube.com', shortHost, 'youtube-nocookie.com', 'music.youtube.com'];
const vimeoHosts = ['vimeo.com', 'player.vimeo.com'];

/** Seconds from the start, written as "90" or "1h2m3s". */
function startSeconds(text: string): number {
  if (/^\d+$/.test(text)) return Number(text);
  const [, hours = 0, minutes = 0, seconds = 0] = /^(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s)?/.exec(text) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

function youtubePlayer(host: string, path: string, query: URLSearchParams): string {
  const [first = '', second = ''] = path.split('/').filter(Boolean);
  const named = /^(embed|shorts|live|v)$/.test(first) && /^[\w-]{6,}$/.test(second) ? second : '';
  const video = (host === shortHost ? first : query.get('v')) || named;
  const playlist = query.get('list');
  const start = startSeconds(query.get('t') ?? query.get('start') ?? '');
  if (!video && !playlist) return '';
  const options = new URLSearchParams();
  if (video && start) options.set('start', String(start));
  if (playlist) options.set('list', playlist);
  const address = `${buildConfig.services.youtube}/embed/${encodeURIComponent(video || 'videoseries')}`;
  return options.size > 0 ? `${address}?${options}` : address;
}

/** The address of the player for a link to a video on YouTube or Vimeo; empty for any other text. */
export function videoEmbedUrl(text: string): string {
  const address = readAddress(text);
  if (!address) return '';
  const { host, path, query } = address;
  if (youtubeHosts.includes(host)) return youtubePlayer(host, path, query);
  const vimeoId = vimeoHosts.includes(host) && /\d{5,}/.exec(path)?.[0];
  return vimeoId ? `${buildConfig.services.vimeo}/video/${vimeoId}` : '';
}

/** A player for music, which shows a list below it or stands alone. */
export interface MusicPlayer {
  readonly url: string;
  readonly isTall: boolean;
}

const spotifyPath =
  /^\/(?:intl-[a-z-]+\/)?(?:embed\/)?(track|album|playlist|artist|episode|show)\/([a-z\d_]+)/i;

/** The player for a link to something on Spotify, if it is one. */
export function musicEmbed(text: string): MusicPlayer | undefined {
  const address = readAddress(text);
  const [, type = '', id] = (address?.host === 'open.spotify.com' && spotifyPath.exec(address.path)) || [];
  if (!id) return undefined;
  const kind = type.toLowerCase();
  return {
    url: `${buildConfig.services.spotify}/embed/${kind}/${id}`,
    isTall: kind !== 'track' && kind !== 'episode',
  };
}
