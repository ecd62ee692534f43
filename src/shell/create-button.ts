import './create-button.css';
import { makeButton } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { type ArcPick, attachCaptureArc } from './create-arc.ts';
import { openNewItem } from './new-items.ts';
import type { ShellCore } from './shell-core.ts';
import { soloPages } from './tables/pages.ts';
import { isField } from './typing.ts';

const lookAgainMs = 80;

/**
 * Opens the page of the Assistant and focuses its text field once it is there, unless the person is typing elsewhere by
 * then.
 */
function askCoach(shell: ShellCore): void {
  shell.go('chat');
  let looksLeft = 100;
  const begin = () => {
    if (shell.current !== 'chat' || isField(document.activeElement)) return;
    const field = document.querySelector<HTMLElement>('.coach-input');
    looksLeft -= 1;
    if (field) field.focus();
    else if (looksLeft > 0) setTimeout(begin, lookAgainMs);
  };
  setTimeout(begin, lookAgainMs);
}

/** Runs the choice from the arc of a create button. */
export function addFromArc(shell: ShellCore, pick: ArcPick): void {
  if (pick === 'coach') askCoach(shell);
  else openNewItem(shell, pick);
}

export function removeCaptureFab(): void {
  document.querySelector('.capture-fab')?.remove();
}

/** Shows the create button in the corner, on all pages where something can be created. */
export function renderCaptureFab(shell: ShellCore): void {
  if (soloPages.has(shell.current) || shell.current === 'start') {
    removeCaptureFab();
    return;
  }
  if (document.querySelector('.capture-fab')) return;
  const button = makeButton('capture-fab', () => openNewItem(shell), buildIcon(iconPaths.plus, 22));
  button.ariaLabel = 'New. Hold to choose task, event, or note';
  attachCaptureArc(button, (pick) => addFromArc(shell, pick));
  document.body.append(button);
}
