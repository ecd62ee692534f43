import type { ScreenKind } from '#foundation/basic-types.ts';
import { blockKind } from '#pages/block-kinds.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { textSizes } from '#plan/notes/note-looks.ts';
import { blockBoardRef } from '#plan/pages/layout-model.ts';

/** Whether a block has a card around it. */
export function blockOnCard(block: Block): boolean {
  const { card } = block.config;
  if (typeof card === 'boolean') return card;
  return !blockKind(block.kind)?.isPlain || (block.kind === 'items' && blockBoardRef(block) !== undefined);
}

/** Whether a block shows its name. */
export function showsBlockName({ kind, title, config }: Block): boolean {
  return typeof config.showName === 'boolean' ? config.showName : kind !== 'text' || Boolean(title);
}

/** What happens to a block while it has no items. */
export type WhenEmpty = 'show' | 'shrink' | 'hide';

const isWhenEmpty = (value: unknown): value is WhenEmpty =>
  value === 'show' || value === 'shrink' || value === 'hide';

/** What happens to a block on a kind of screen while it has no items. */
export function whenEmpty({ config }: Block, screen: ScreenKind): WhenEmpty {
  const own = screen === 'phone' ? config.emptyPhone : config.emptyDesktop;
  return [own, config.whenEmpty].find(isWhenEmpty) ?? 'show';
}

/** Adds the classes for the look of the cards in a block: which parts are hidden, their style, paper, font and size. */
export function applyNoteLookClasses(element: HTMLElement, { config }: Block): void {
  const hidden = Array.isArray(config.hide) ? config.hide : [];
  const { style = 'folded', paper, size, font } = (config.noteLook ?? {}) as Record<string, unknown>;
  const looks = [`ns-${style}`];
  if (paper && paper !== 'plain') looks.push(`nl-${paper}`);
  if (font && font !== 'app') looks.push(`nl-font-${font}`);
  const pixels = textSizes.find(({ id }) => id === size)?.pixels;
  if (pixels) {
    looks.push('nl-sized');
    element.style.setProperty('--nl-size', `${pixels / 16}rem`);
    element.style.setProperty('--nl-lh', `${Math.round(pixels * 1.65) / 16}rem`);
  }
  const classes = [...hidden.map((part) => `hide-${String(part).replace(':', '-')}`), ...looks];
  // The plan may contain values from elsewhere, and `classList.add` throws for a name with a space.
  element.classList.add(...classes.filter((name) => /^[\w-]+$/.test(name)));
}
