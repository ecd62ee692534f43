import type { ScreenKind } from '#foundation/basic-types.ts';
import type { Block, ScreenChoice } from '#plan/document/layout-types.ts';
import { isFoldedOn, showsOn } from './layout-model.ts';

/** How much of a block a screen shows: all, its name, or nothing. */
export type BlockVisibility = 'visible' | 'collapsed' | 'hidden';

type Shown = Pick<Block, 'show' | 'fold'>;

const otherScreen = (screen: ScreenKind): ScreenKind => (screen === 'phone' ? 'desktop' : 'phone');

/** How much of a block a screen shows. */
export function blockVisibility(block: Shown, screen: ScreenKind): BlockVisibility {
  if (!showsOn(block, screen)) return 'hidden';
  return isFoldedOn(block, screen) ? 'collapsed' : 'visible';
}

/** What a block's visibility on a screen can be changed to. A block can't be hidden on both screens. */
export function visibilityChoices(block: Shown, screen: ScreenKind): BlockVisibility[] {
  return showsOn(block, otherScreen(screen)) ? ['visible', 'collapsed', 'hidden'] : ['visible', 'collapsed'];
}

function whereBoth(desktop: boolean, phone: boolean): ScreenChoice | undefined {
  if (desktop && phone) return 'both';
  if (desktop) return 'desktop';
  return phone ? 'phone' : undefined;
}

/** What a block stores once a screen shows more or less of it; the other screen shows it as before. */
export function withVisibility(
  block: Shown,
  screen: ScreenKind,
  picked: BlockVisibility,
): { show: ScreenChoice | undefined; fold: ScreenChoice | undefined } {
  const isHidden = (on: ScreenKind) => (on === screen ? picked === 'hidden' : !showsOn(block, on));
  const isFolded = (on: ScreenKind) => (on === screen ? picked === 'collapsed' : isFoldedOn(block, on));
  const show = whereBoth(!isHidden('desktop'), !isHidden('phone')) ?? otherScreen(screen);
  return {
    show: show === 'both' ? undefined : show,
    fold: whereBoth(isFolded('desktop'), isFolded('phone')),
  };
}
