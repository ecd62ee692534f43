const isApple = /^(?:Mac|iP)/.test(globalThis.navigator?.platform ?? '');

/** The name of a shortcut on the person's keyboard: ⌘Z on Apple's, and Ctrl+Z on others. */
export function shortcutName(letter: string): string {
  return isApple ? `⌘${letter}` : `Ctrl+${letter}`;
}
