/*
 * Fills the editor's toolbar with buttons and keeps them in step with the desk and the shared
 * `toolMemory`. The elements are built once, and a button that depends on the state comes as a
 * control, whose `show` reads that state anew and adjusts label, visibility and pressed look.
 * `buildToolbar` collects the controls, adds one function to `desk.onTools` that runs every
 * `show`, and calls it once itself to set the initial look. Handlers also look up the current tool
 * when pressed, so no button holds a copy of the state that could become outdated.
 */
import { shortcutName } from '#foundation/key-names.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { bindHold } from '#foundation/ui/press-and-hold.ts';
import { isEmptySketch } from '#plan/notes/sketch/sketches.ts';
import { hintFor } from './hint.ts';
import { copySelection, deleteSelection, pasteCopied } from './lasso-tool.ts';
import { openPageMenu } from './page-menu.ts';
import { bringPicture, choosePicture, deletePicture, pickedPicture } from './picture-tool.ts';
import type { SketchDesk } from './sketch-desk.ts';
import { type SketchIconName, sketchIconPaths } from './sketch-icons.ts';
import {
  type InkTool,
  penStyles,
  type SizedTool,
  type SketchTool,
  toolMemory,
  toolSizes,
} from './tool-memory.ts';
import { chooseInk, inkName, openInks, openSize, openToolOptions } from './tool-options.ts';
import { toggleToolPopover } from './tool-popover.ts';

const holdMs = 450;
const iconSize = 20;

/** What the toolbar needs from the editor. */
export interface EditorEnds {
  save(): void;
  cancel(): void;
  /** Whether the sketch existed before. */
  isExisting: boolean;
}

/** A button with a function that updates it. */
interface Control {
  element: HTMLElement;
  show(): void;
}

/**
 * The buttons appear in this order. The names are functions because those of the pen and the
 * eraser depend on settings that can change while the toolbar is there.
 */
const tools: readonly { tool: SketchTool; icon: SketchIconName; name: () => string }[] = [
  {
    tool: 'pen',
    icon: 'pen',
    // Finds the label that belongs to the stored style, so 'fountain' gives 'Fountain pen'.
    name: () => penStyles.find(([style]) => style === toolMemory.penStyle)?.[1] ?? 'Pen',
  },
  { tool: 'hl', icon: 'hl', name: () => 'Highlighter' },
  {
    tool: 'erase',
    icon: 'eraser',
    name: () => (toolMemory.erasesParts ? 'Eraser (only what it touches)' : 'Eraser (whole lines)'),
  },
  { tool: 'lasso', icon: 'lasso', name: () => 'Lasso: pick, move, size, copy' },
  { tool: 'text', icon: 'text', name: () => 'Text box' },
  { tool: 'img', icon: 'image', name: () => 'Image: put pictures on the page' },
];

/** A button with an icon. */
function iconButton(
  icon: SketchIconName,
  name: string,
  press: (button: HTMLButtonElement) => void,
): HTMLButtonElement {
  const button = makeButton(
    'icon-btn sk-btn',
    () => press(button),
    buildIcon(sketchIconPaths[icon], iconSize),
  );
  rename(button, name);
  return button;
}

/**
 * Runs for many buttons at each refresh, so it only writes what differs and leaves unchanged
 * attributes alone. The title can say more than the accessible name, such as how to reach the
 * options.
 */
function rename(button: HTMLElement, name: string, title = name): void {
  if (button.ariaLabel !== name) button.ariaLabel = name;
  if (button.title !== title) button.title = title;
}

function press(button: HTMLElement, isOn: boolean): void {
  button.classList.toggle('on', isOn);
  button.ariaPressed = String(isOn);
}

function toolButton(desk: SketchDesk, { tool, icon, name }: (typeof tools)[number]): Control {
  const button = iconButton(icon, name(), () => {
    if (desk.tool === tool) openToolOptions(desk, button);
    else desk.take(tool);
  });
  bindHold(button, {
    afterMs: holdMs,
    open: () => {
      // The tool must be taken first, because `openToolOptions` reads `desk.tool` and would
      // otherwise open the options of the previous tool.
      if (desk.tool !== tool) desk.take(tool);
      openToolOptions(desk, button);
    },
  });
  return {
    element: button,
    show() {
      const isInHand = desk.tool === tool;
      const how = isInHand ? 'press again or hold for its options' : 'hold for its options';
      rename(button, name(), `${name()} — ${how}`);
      // While the pen is erasing, the eraser looks pressed although `desk.tool` is still another
      // tool. The title above keeps to the tool in hand.
      press(button, desk.isPenErasing ? tool === 'erase' : isInHand);
    },
  };
}

/** The tool whose colours are shown. Text boxes and the lasso selection use those of the pen. */
function inkToolOf({ tool, selection }: SketchDesk): InkTool | undefined {
  // The result is undefined for the eraser, for pictures and for a lasso without a selection, and
  // this hides the colour buttons.
  if (tool === 'hl') return 'hl';
  return tool === 'pen' || tool === 'text' || (tool === 'lasso' && selection) ? 'pen' : undefined;
}

/**
 * A slot isn't tied to a tool. It asks `inkToolOf` at each press and each refresh, so the same
 * buttons serve the pen and the highlighter, each with its own colours.
 */
function inkSlot(desk: SketchDesk, slot: number): Control {
  const swatch = makeSpan('sk-ink');
  const button = makeButton(
    'sk-btn sk-slot',
    () => {
      const tool = inkToolOf(desk);
      if (!tool) return;
      // The first press only selects the slot, as `chooseInk` gets no colour to store. A press on
      // the slot that is already chosen opens the colours for replacing it.
      if (toolMemory.slots[tool].chosen === slot) openInks(desk, button, tool, slot);
      else chooseInk(desk, tool, slot);
    },
    swatch,
  );
  return {
    element: button,
    show() {
      const tool = inkToolOf(desk);
      button.hidden = !tool;
      if (!tool) return;
      const { colours, chosen } = toolMemory.slots[tool];
      const colour = colours[slot] ?? '';
      swatch.style.background = colour;
      const name = inkName(colour);
      rename(button, name, chosen === slot ? `${name} — press again to change it` : name);
      press(button, chosen === slot);
    },
  };
}

/** The diameter of the dot that represents a size, in pixels. */
function sizeDot(tool: SizedTool): number {
  const { least, most } = toolSizes[tool];
  // Spreads the tool's own range over 3 to 22 pixels. Pen size 6 of 1 to 30 gives 3 + 5 / 29 * 19,
  // rounded to 6, and eraser size 80, its maximum, gives 22. The limits only matter for a size
  // outside the range.
  return Math.max(3, Math.min(22, Math.round(3 + ((toolMemory.sizes[tool] - least) / (most - least)) * 19)));
}

function sizeButton(desk: SketchDesk): Control {
  // Undefined for the lasso, text boxes and pictures, which hides the button. The size of text is
  // among the options of its tool instead.
  const sizedTool = () => (desk.tool in toolSizes ? (desk.tool as SizedTool) : undefined);
  const dot = makeSpan('sk-dot');
  const button = makeButton(
    'icon-btn sk-btn',
    () => {
      const tool = sizedTool();
      if (tool) openSize(desk, button, tool);
    },
    dot,
  );
  return {
    element: button,
    show() {
      const tool = sizedTool();
      button.hidden = !tool;
      if (!tool) return;
      const size = `${sizeDot(tool)}px`;
      Object.assign(dot.style, { width: size, height: size });
      rename(button, `Size ${toolMemory.sizes[tool]}`, 'Size');
    },
  };
}

/** A button that is only shown for one tool, and is disabled if there is nothing to do. */
function actionFor(
  desk: SketchDesk,
  tool: SketchTool,
  button: HTMLButtonElement,
  state: { enabled?: () => boolean; shown?: () => boolean } = {},
): Control {
  return {
    element: button,
    show() {
      // Compares with false because a missing function gives undefined, which has to count as
      // shown here and as enabled below. A plain negation would hide every button that has no
      // `shown`.
      button.hidden = desk.tool !== tool || state.shown?.() === false;
      button.disabled = state.enabled?.() === false;
    },
  };
}

function lassoActions(desk: SketchDesk): Control[] {
  const enabled = () => desk.selection !== undefined;
  return [
    actionFor(
      desk,
      'lasso',
      iconButton('copy', `Copy (${shortcutName('C')})`, () => copySelection(desk)),
      { enabled },
    ),
    actionFor(
      desk,
      'lasso',
      iconButton('paste', `Paste (${shortcutName('V')})`, () => pasteCopied(desk)),
      {
        // Pasting needs no selection, only something copied. The clipboard is part of
        // `toolMemory`, so parts copied in one sketch can be pasted in another.
        enabled: () => toolMemory.clipboard !== undefined,
      },
    ),
    actionFor(
      desk,
      'lasso',
      iconButton('trash', 'Delete (Del)', () => deleteSelection(desk)),
      { enabled },
    ),
  ];
}

function pictureActions(desk: SketchDesk): Control[] {
  // Asked again at each refresh, so the buttons for order and deletion are there only while a
  // picture is picked. The one for adding stays as long as the tool is in use.
  const shown = () => pickedPicture(desk) !== undefined;
  const add = makeButton('mini-btn', () => choosePicture(desk), '+ Add picture');
  add.title = 'Put a picture on the page';
  return [
    actionFor(desk, 'img', add),
    actionFor(
      desk,
      'img',
      makeButton('mini-btn', () => bringPicture(desk, true), 'Front'),
      { shown },
    ),
    actionFor(
      desk,
      'img',
      makeButton('mini-btn', () => bringPicture(desk, false), 'Back'),
      { shown },
    ),
    actionFor(
      desk,
      'img',
      makeButton('mini-btn', () => deletePicture(desk), 'Delete'),
      { shown },
    ),
  ];
}

function lockButton(desk: SketchDesk): Control {
  // Starts without a name and with an icon that may not fit the state. The first `show` sets both.
  const button = iconButton('unlock', '', () => {
    toolMemory.isLocked = !toolMemory.isLocked;
    desk.toolsChanged();
  });
  return {
    element: button,
    show() {
      const { isLocked } = toolMemory;
      // The icon stands for the present state, not for what a press does: a closed lock means that
      // the page is locked.
      button.replaceChildren(buildIcon(sketchIconPaths[isLocked ? 'lock' : 'unlock'], iconSize));
      rename(
        button,
        isLocked
          ? "Locked: fingers don't move or zoom the page. Press to unlock."
          : "Lock the page so fingers don't move or zoom it",
      );
      press(button, isLocked);
    },
  };
}

function pageButtons(desk: SketchDesk): Control[] {
  const page = iconButton(
    'page',
    'Page: portrait, landscape or fill screen; which way pages go; lines; paper',
    (button) => openPageMenu(desk, button),
  );
  const pages = iconButton('pages', '', () => {
    toolMemory.showsPages = !toolMemory.showsPages;
    desk.toolsChanged();
  });
  // The page button looks the same in every state, so its `show` is empty. It is a control only to
  // fit in the list with the others.
  return [
    { element: page, show() {} },
    {
      element: pages,
      show() {
        const { showsPages } = toolMemory;
        rename(pages, showsPages ? 'Hide the pages' : 'Show the pages');
        press(pages, showsPages);
      },
    },
  ];
}

function openMore(desk: SketchDesk, anchor: HTMLElement, { cancel, isExisting }: EditorEnds): void {
  // The content is built at each opening, so the zoom and whether Clear is possible are those of
  // that moment. They aren't updated while the popover is open.
  toggleToolPopover(desk, anchor, 'More', (close) => {
    const entry = (run: () => void, ...label: Child[]) =>
      makeButton(
        'sk-entry',
        () => {
          close();
          run();
        },
        label,
      );
    const clear = entry(() => {
      desk.step();
      desk.put({ strokes: [], imgs: undefined, texts: undefined });
      // Both would point to parts that are no longer in the sketch, and the lasso and picture
      // buttons would still offer actions for them.
      desk.selection = desk.pictureId = undefined;
      desk.toolsChanged();
    }, 'Clear');
    clear.disabled = isEmptySketch(desk.sketch);
    const leave = entry(cancel, 'Cancel');
    leave.title = isExisting ? 'Leave without these changes' : 'Leave without keeping this sketch';
    const fit = () => {
      desk.view.fitPage();
      desk.redraw();
    };
    return makeDiv(
      'sk-menu',
      entry(fit, 'Fit the page', makeSpan('sk-zoom', desk.view.percent)),
      clear,
      leave,
    );
  });
}

/** Builds the toolbar and keeps it up to date. */
export function buildToolbar(desk: SketchDesk, ends: EditorEnds): void {
  // The letters in the names are only text. The keys themselves are handled by `commands` in
  // sketch-keys.ts, so a changed shortcut has to be changed in both places.
  const undo = iconButton('undo', `Undo (${shortcutName('Z')})`, () => desk.undo());
  const redo = iconButton('redo', `Redo (${shortcutName('Y')})`, () => desk.redo());
  const more = iconButton('more', 'More: fit the page, Clear, Cancel', (button) =>
    openMore(desk, button, ends),
  );
  const toolButtons = tools.map((tool) => toolButton(desk, tool));
  const middle = [
    // Before the colours, which come and go with the selection. Somebody who pastes twice would otherwise press one.
    ...lassoActions(desk),
    ...[0, 1, 2].map((slot) => inkSlot(desk, slot)),
    sizeButton(desk),
    ...pictureActions(desk),
    lockButton(desk),
    ...pageButtons(desk),
  ];
  const group = (className: string, name: string, ...content: Child[]) =>
    buildElement('div', { class: className, role: 'group', 'aria-label': name }, content);
  const elements = (controls: readonly Control[]) => controls.map(({ element }) => element);
  desk.sheet.tools.append(
    group('sk-group', 'Tools', elements(toolButtons)),
    makeButton('mini-btn is-main sk-save', ends.save, 'Save'),
    group('sk-group sk-middle', 'Settings', elements(middle)),
    group('sk-group sk-actions', 'Actions', undo, redo, more),
  );
  // Covers what isn't a control as well: undo, redo, the hint and the class of the stage. A new
  // button with a changing look must be in one of the two lists or be updated here, otherwise it
  // keeps its first state.
  const show = () => {
    for (const control of [...toolButtons, ...middle]) control.show();
    undo.disabled = !desk.canUndo;
    redo.disabled = !desk.canRedo;
    desk.sheet.hint.textContent = hintFor(desk);
    desk.sheet.stage.classList.toggle('is-erasing', desk.tool === 'erase' || desk.isPenErasing);
  };
  // Call `buildToolbar` once per desk. A second call would append another set of buttons and add
  // another function.
  desk.onTools.add(show);
  show();
}
