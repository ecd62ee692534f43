import './create-arc.css';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { bindHold } from '#foundation/ui/press-and-hold.ts';
import { openWindow } from '#foundation/ui/windows.ts';

/** The choices of the arc. `coach` opens the Assistant. */
export type ArcPick = ArcItem | 'coach';

type ArcItem = 'task' | 'event' | 'note';

interface ArcChoice {
  readonly pick: ArcPick;
  readonly label: string;
  readonly name: string;
  readonly icon: IconName;
}

const itemChoices: readonly (ArcChoice & { readonly pick: ArcItem })[] = [
  { pick: 'task', label: 'Task', name: 'New task', icon: 'task' },
  { pick: 'event', label: 'Event', name: 'New event', icon: 'today' },
  { pick: 'note', label: 'Note', name: 'New note', icon: 'note' },
];
const assistantChoice: ArcChoice = {
  pick: 'coach',
  label: 'Ask Assistant',
  name: 'Ask Assistant',
  icon: 'assistant',
};

// The middle of each choice within the arc.
const points = {
  three: [
    [44, 111],
    [130, 43],
    [216, 111],
  ],
  four: [
    [40, 106],
    [118, 36],
    [202, 36],
    [280, 106],
  ],
} as const;

const holdMs = 320;
const riseAboveButton = 188;
const reach = 8;

interface OpenArc {
  element: HTMLElement;
  items: readonly HTMLElement[];
  close: () => void;
}

function isWithinReach(item: HTMLElement, x: number, y: number): boolean {
  const { left, right, top, bottom } = item.getBoundingClientRect();
  return x >= left - reach && x <= right + reach && y >= top - reach && y <= bottom + reach;
}

function openArc(
  button: HTMLElement,
  choices: readonly ArcChoice[],
  onPick: (pick: ArcPick) => void,
  onClose: () => void,
): OpenArc {
  const isFour = choices.length === 4;
  const items = choices.map(({ pick, label, name, icon }, index) => {
    const item = makeButton(
      'capture-arc-item',
      () => onPick(pick),
      buildIcon(iconPaths[icon], 22),
      makeDiv('', label),
    );
    item.role = 'menuitem';
    item.ariaLabel = name;
    const [left, top] = points[isFour ? 'four' : 'three'][index] ?? [0, 0];
    Object.assign(item.style, { left: `${left}px`, top: `${top}px` });
    return item;
  });
  const arc = makeDiv(isFour ? 'capture-arc is-four' : 'capture-arc', items);
  arc.role = 'menu';
  arc.ariaLabel = 'Choose what to add';
  const { close } = openWindow({
    box: arc,
    backdrop: makeDiv('capture-arc-backdrop', arc),
    anchor: button,
    focus: null,
    onClose: () => {
      window.removeEventListener('resize', onResize);
      onClose();
    },
  });

  const { left, width, top } = button.getBoundingClientRect();
  const room = Math.max(0, window.innerWidth - arc.offsetWidth);
  const margin = Math.min(reach, room / 2);
  const x = Math.max(margin, Math.min(left + width / 2 - arc.offsetWidth / 2, room - margin));
  Object.assign(arc.style, { left: `${x}px`, top: `${top - riseAboveButton}px` });
  requestAnimationFrame(() => arc.classList.add('is-open'));

  // When the device is turned, the button is elsewhere. The keyboard of a phone only changes the height.
  const widthThen = window.innerWidth;
  const onResize = () => {
    if (window.innerWidth !== widthThen) close();
  };
  window.addEventListener('resize', onResize);
  return { element: arc, items, close };
}

/**
 * Makes a button open an arc of choices when it is held. The person can slide to a choice and release, or release
 * elsewhere and tap a choice. A short press works as usual.
 */
export function attachCaptureArc(
  button: HTMLElement,
  onPick: (pick: ArcPick) => void,
  withAssistant = false,
): void {
  const choices = withAssistant ? [...itemChoices, assistantChoice] : itemChoices;
  let arc: OpenArc | undefined;
  const pick = (choice: ArcPick) => {
    arc?.close();
    onPick(choice);
  };
  const indexAt = (x: number, y: number) => arc?.items.findIndex((item) => isWithinReach(item, x, y)) ?? -1;

  bindHold(button, {
    afterMs: holdMs,
    open: () => {
      navigator.vibrate?.(14);
      arc = openArc(button, choices, pick, () => {
        arc = undefined;
      });
    },
    follow: (x, y) => {
      const at = indexAt(x, y);
      arc?.items.forEach((item, index) => {
        item.classList.toggle('is-active', index === at);
      });
    },
    release: (x, y) => {
      const choice = choices[indexAt(x, y)];
      if (choice) pick(choice.pick);
    },
  });
}
