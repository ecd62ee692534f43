/*
 * Three buttons change the shared site state directly: one turns grouping on, one scatters the
 * bricks, and one hides the shown bricks after a second press. `showMode` copies `organized` into
 * the first button, so it has to run after each change of that flag.
 */
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import type { PlayPalette } from '#pages/play/play-colours.ts';
import type { PlayGrouping } from '#plan/play/play-groups.ts';
import { mixUp } from './brick-physics.ts';
import { type SkylineState, shownBricks } from './site-state.ts';

/** The buttons of a site. `showMode` updates them after bricks were moved by hand. */
export interface SiteControls {
  readonly buttons: HTMLElement;
  showMode(): void;
}

const askingLasts = 4000;

/** Builds the buttons that organize, mix up and clear the bricks of a site. */
export function siteControls(state: SkylineState, palette: PlayPalette, by: PlayGrouping): SiteControls {
  const button = (label: string, title: string, onClick: () => void) =>
    buildElement('button', { class: `play-btn is-${palette}`, type: 'button', title, onClick }, label);
  const showMode = () => {
    organize.classList.toggle('on', state.organized);
    organize.setAttribute('aria-pressed', String(state.organized));
  };

  const organize = button('Organize', `One building per ${by}`, () => {
    state.organized = true;
    // Places now come from the groups, so no brick may stay fixed to a neighbour's side.
    for (const brick of state.bricks) brick.latched = false;
    showMode();
  });
  const mix = button('Mix-Up', 'Shake the site: the blocks land where they fall', () => {
    if (state.ground) mixUp(state, state.ground);
    navigator.vibrate?.(30);
    showMode();
  });

  // The question "Are you sure?" stays through redraws of the page.
  let timer: ReturnType<typeof setTimeout> | undefined;
  const showAsking = () => {
    clearTimeout(timer);
    // The deadline is in the state, not in the button. A button rebuilt 1500 ms after the first
    // press still asks for the remaining 2500 ms.
    const left = state.asksUntil - performance.now();
    clear.classList.toggle('is-armed', left > 0);
    clear.textContent = left > 0 ? 'Are you sure?' : 'Clear';
    if (left > 0) timer = setTimeout(showAsking, left);
  };
  const clear = button('Clear', 'Wipe the site and start clean', () => {
    const isSure = state.asksUntil > performance.now();
    state.asksUntil = isSure ? 0 : performance.now() + askingLasts;
    showAsking();
    if (!isSure) return;
    // Only ids are recorded and the bricks stay in the state, so a brick with a new id still
    // appears later.
    for (const { id } of shownBricks(state)) state.hidden.add(id);
    state.organized = false;
    showMode();
  });

  showAsking();
  showMode();
  return { buttons: makeDiv('play-acts', organize, mix, clear), showMode };
}
