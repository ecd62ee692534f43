import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { closeWindows } from '#foundation/ui/windows.ts';
import { assistantName } from '#shell/assistant-offered.ts';
import { attachCaptureArc } from '#shell/create-arc.ts';
import { addFromArc } from '#shell/create-button.ts';
import { openNewItem } from '#shell/new-items.ts';
import { railButton, railModeButton, railToolButton } from '#shell/rail/rail-buttons.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { isModeTab } from '#shell/tables/tabs.ts';
import { type PhoneTabs, phoneTabs } from './phone-tabs.ts';

const tabIconSize = 21;

function tabButton(shell: ShellCore, { coach }: PhoneTabs, tab: string): HTMLElement | undefined {
  if (tab === 'coach') {
    const { on, dot, open } = coach;
    const title = assistantName(shell.store.data);
    return railButton({ icon: 'assistant', label: 'Assistant', title, on, dot, onClick: open }, tabIconSize);
  }
  if (isModeTab(tab)) return railModeButton(shell, tab, tabIconSize);
  return railToolButton(shell, tab);
}

function addButton(shell: ShellCore, withAssistant: boolean): HTMLButtonElement {
  const button = makeButton('rail-add', () => openNewItem(shell), buildIcon(iconPaths.plus, 26));
  button.title = 'New (hold to choose type)';
  button.ariaLabel = `New. Hold to choose task, event, ${withAssistant ? 'note, or Ask Assistant' : 'or note'}`;
  attachCaptureArc(button, (pick) => addFromArc(shell, pick), withAssistant);
  return button;
}

/** The tab bar of a phone, with the first tabs and the + button. */
export function buildPhoneTabBar(shell: ShellCore): HTMLElement {
  const tabs = phoneTabs(shell);
  const buttons = tabs.bar.map((tab) => tabButton(shell, tabs, tab));
  const add = tabs.center && addButton(shell, tabs.addCoach);
  const bar = makeDiv('rail is-phonebar', buttons.slice(0, 2), add, buttons.slice(2));
  // The bar can still be pressed while something covers the page, which closes that. The menu of a held tab stays.
  bar.addEventListener('click', () => closeWindows(({ backdrop }) => backdrop !== undefined), {
    capture: true,
  });
  return bar;
}
