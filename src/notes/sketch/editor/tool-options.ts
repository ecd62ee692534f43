/*
 * Builds the popovers in which a tool's colours, size and other settings are chosen. A choice is
 * written straight into the shared `toolMemory`, and `desk.toolsChanged()` is called after it.
 * Picking a colour or an option closes the popover, while the size slider leaves it open so that
 * dragging can go on. All of them open through `toggleToolPopover`, so a second press on the same
 * button closes them again.
 */
import { swatchRow } from '#foundation/ui/choices.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { recolourSelection } from './lasso-tool.ts';
import type { SketchDesk } from './sketch-desk.ts';
import {
  type InkTool,
  penStyles,
  type SizedTool,
  type SketchTool,
  sketchInks,
  toolMemory,
  toolSizes,
} from './tool-memory.ts';
import { choiceRow, popRow, toggleToolPopover } from './tool-popover.ts';

/** The name of a colour. */
export function inkName(colour: string): string {
  // The offered colours are written in lower case, so only the argument is converted: '#FACC15'
  // gives 'Yellow'. An empty string matches none and gives the fallback.
  return sketchInks.find((ink) => ink.colour === colour.toLowerCase())?.name ?? 'Your color';
}

/** Selects one of the quick colours of a tool, or replaces it by another colour. Selected items get the colour, too. */
export function chooseInk(desk: SketchDesk, tool: InkTool, slot: number, colour?: string): void {
  const slots = toolMemory.slots[tool];
  slots.chosen = slot;
  if (colour) slots.colours[slot] = colour;
  // Reads the slot after the replacement above, so that selected items get the new colour and not
  // the previous one. A slot without a colour counts as black.
  recolourSelection(desk, slots.colours[slot] ?? sketchInks[0].colour);
  desk.toolsChanged();
}

/** Opens the colours for replacing a quick colour. */
export function openInks(desk: SketchDesk, anchor: HTMLElement, tool: InkTool, slot: number): void {
  toggleToolPopover(desk, anchor, 'Color', (close) => {
    const current = toolMemory.slots[tool].colours[slot] ?? '';
    const pick = (colour: string) => {
      close();
      chooseInk(desk, tool, slot, colour);
    };
    const any = buildElement('input', {
      type: 'color',
      value: current,
      'aria-label': 'Any color',
      // Waits for the final choice. Reacting to each input would close the popover at the first
      // movement in the browser's colour picker.
      onChange: () => pick(any.value),
    });
    return [
      popRow(
        'Colors',
        swatchRow({
          options: sketchInks.map(({ colour, name }) => ({ id: colour, label: name, color: colour })),
          value: current.toLowerCase(),
          onPick: (colour) => colour && pick(colour),
        }),
      ),
      popRow('Any color', buildElement('label', { class: 'mini-btn sk-any' }, any, 'Pick…')),
    ];
  });
}

const sized = (tool: SketchTool): tool is SizedTool => tool in toolSizes;

function sizeRow(desk: SketchDesk, tool: SizedTool): HTMLElement {
  const { least, most } = toolSizes[tool];
  const dot = makeSpan('sk-dot');
  const number = makeSpan('sk-size-number');
  const show = () => {
    const size = toolMemory.sizes[tool];
    // A preview, not the true width: pen size 6 gives 7.8 pixels and highlighter size 30 gives 18.
    // Eraser size 80 would give 48 and is cut to 40, and pen size 1 is raised from 1.3 to 2.
    const shown = Math.max(2, Math.min(40, size * (tool === 'pen' ? 1.3 : 0.6)));
    Object.assign(dot.style, { width: `${shown}px`, height: `${shown}px` });
    number.textContent = String(size);
  };
  const slider = buildElement('input', {
    type: 'range',
    min: least,
    max: most,
    step: 1,
    value: toolMemory.sizes[tool],
    'aria-label': 'Size',
    onInput: () => {
      toolMemory.sizes[tool] = Number(slider.value);
      show();
      desk.toolsChanged();
    },
  });
  show();
  return popRow('Size', slider, makeSpan('sk-dot-place', dot), number);
}

/** An option of a tool, and the field in which it is stored. */
interface ToolOption {
  name: string;
  field: 'penStyle' | 'erasesParts' | 'lassoShape' | 'textSize';
  choices: readonly (readonly [value: string | number | boolean, label: string])[];
}

const toolOptions: Partial<Record<SketchTool, ToolOption>> = {
  pen: { name: 'Style', field: 'penStyle', choices: penStyles },
  erase: {
    name: 'Erase',
    field: 'erasesParts',
    choices: [
      [false, 'Whole lines'],
      [true, 'Only what it touches'],
    ],
  },
  lasso: {
    name: 'Shape',
    field: 'lassoShape',
    choices: [
      ['free', 'Free'],
      ['circle', 'Circle'],
      ['square', 'Square'],
    ],
  },
  text: {
    name: 'Size',
    field: 'textSize',
    choices: [
      [28, 'Small'],
      [40, 'Medium'],
      [64, 'Large'],
      [96, 'Huge'],
    ],
  },
};

function optionRow(desk: SketchDesk, { name, field, choices }: ToolOption, close: () => void): HTMLElement {
  return choiceRow(
    name,
    choices.map(([value, label]) => ({ value, label })),
    toolMemory[field],
    (value) => {
      // The compiler doesn't check here that the value suits the field, so the choices in
      // `toolOptions` must only hold values that the field allows.
      Object.assign(toolMemory, { [field]: value });
      close();
      desk.toolsChanged();
    },
  );
}

/** Opens the options of the current tool. Pictures have none. */
export function openToolOptions(desk: SketchDesk, anchor: HTMLElement): void {
  const { tool } = desk;
  const option = toolOptions[tool];
  // Only `img` stops here. The highlighter has no entry in `toolOptions` but has a size, so it
  // gets the size row alone.
  if (!option && !sized(tool)) return;
  toggleToolPopover(desk, anchor, 'Options', (close) => [
    option && optionRow(desk, option, close),
    sized(tool) && sizeRow(desk, tool),
  ]);
}

/** Opens only the size of a tool. */
export function openSize(desk: SketchDesk, anchor: HTMLElement, tool: SizedTool): void {
  toggleToolPopover(desk, anchor, 'Size', () => sizeRow(desk, tool));
}
