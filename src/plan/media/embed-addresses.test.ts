/*
 * Checks how pasted text becomes an address, and how the address of a video or piece of music
 * becomes that of its player. Text that cannot be used gives an empty string, or undefined for
 * music.
 */
import { expect, test } from 'vitest';
import { embedAddress, musicEmbed, videoEmbedUrl } from './embed-addresses.ts';

test.each([
  [' https://example.com/a?b=1 ', 'https://example.com/a?b=1'],
  ['example.com/menu', 'https://example.com/menu'],
  [
    '<iframe width="9" src="https://example.com/e?a=1&amp;b=2" title="x"></iframe>',
    'https://example.com/e?a=1&b=2',
  ],
  ["<IFRAME SRC='javascript:alert(1)'></IFRAME>", ''],
  ['javascript:alert(1)', ''],
  ['https://', ''],
  ['buy milk', ''],
  ['milk', ''],
])('the text %j means the address %j', (text, address) => {
  // A bare word such as "milk" has no dot, so it is not taken for an address.
  expect(embedAddress(text)).toBe(address);
});

const youtube = 'https://www.youtube-nocookie.com/embed';

test.each([
  ['https://youtu.be/dQw4w9WgXcQ?t=1m30s', `${youtube}/dQw4w9WgXcQ?start=90`],
  ['https://www.youtube.com/watch?v=abc_DEF-123&list=PL1&t=75', `${youtube}/abc_DEF-123?start=75&list=PL1`],
  ['m.youtube.com/shorts/abcdef1', `${youtube}/abcdef1`],
  ['https://music.youtube.com/playlist?list=PL%26x', `${youtube}/videoseries?list=PL%26x`],
  ['https://youtu.be/a%2F..%2Fb"', `${youtube}/a%252F..%252Fb%2522`],
  ['https://www.youtube.com/feed/library', ''],
  ['https://vimeo.com/channels/staff/76979871', 'https://player.vimeo.com/video/76979871'],
  ['https://vimeo.com/1234', ''],
  ['https://youtube.com.example.org/watch?v=abcdef1', ''],
])('the player of %j is %j', (text, player) => {
  // "1m30s" becomes 1 × 60 + 30 = 90 seconds. An id from the path is encoded again, so "%2F" turns
  // into "%252F" and stays within one path segment. Vimeo ids need at least five digits, which
  // rules out 1234, and hosts must match as a whole.
  expect(videoEmbedUrl(text)).toBe(player);
});

test('music comes from Spotify only, and players with a list are taller', () => {
  const embed = 'https://open.spotify.com/embed';
  expect(musicEmbed('https://open.spotify.com/intl-de/track/4uLU6h?si=1')).toEqual({
    url: `${embed}/track/4uLU6h`,
    isTall: false,
  });
  // An album has a list of tracks to show, so its player is tall.
  expect(musicEmbed('open.spotify.com/album/1a_B')).toEqual({ url: `${embed}/album/1a_B`, isTall: true });
  // A user page is not among the kinds that have a player.
  expect(musicEmbed('https://open.spotify.com/user/ann')).toBeUndefined();
  expect(musicEmbed('https://spotify.com/track/4uLU6h')).toBeUndefined();
});
