import { swatchRow } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeSpan } from '#foundation/ui/element.ts';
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

/** What a colour is called. */
export function inkName(colour: string): string {
  return sketchInks.find((ink) => ink.colour === colour.toLowerCase())?.name ?? 'Your color';
}

/** Gives a tool one of the colours at hand, or puts another in its place; what is picked takes the colour, too. */
export function chooseInk(desk: SketchDesk, tool: InkTool, slot: number, colour?: string): void {
  const slots = toolMemory.slots[tool];
  slots.chosen = slot;
  if (colour) slots.colours[slot] = colour;
  recolourSelection(desk, slots.colours[slot] ?? sketchInks[0].colour);
  desk.toolsChanged();
}

/** Opens the inks for one of the colours at hand. */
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

function optionsOf(desk: SketchDesk, tool: SketchTool, close: () => void): Child {
  const set = <Field extends keyof typeof toolMemory>(field: Field) => {
    return (value: (typeof toolMemory)[Field]) => {
      toolMemory[field] = value;
      close();
      desk.toolsChanged();
    };
  };
  switch (tool) {
    case 'pen':
      return choiceRow(
        'Style',
        penStyles.map(([value, label]) => ({ value, label })),
        toolMemory.penStyle,
        set('penStyle'),
      );
    case 'erase':
      return choiceRow(
        'Erase',
        [
          { value: false, label: 'Whole lines' },
          { value: true, label: 'Only what it touches' },
        ],
        toolMemory.erasesParts,
        set('erasesParts'),
      );
    case 'lasso':
      return choiceRow(
        'Shape',
        [
          { value: 'free', label: 'Free' },
          { value: 'circle', label: 'Circle' },
          { value: 'square', label: 'Square' },
        ],
        toolMemory.lassoShape,
        set('lassoShape'),
      );
    case 'text':
      return choiceRow(
        'Size',
        [
          { value: 28, label: 'Small' },
          { value: 40, label: 'Medium' },
          { value: 64, label: 'Large' },
          { value: 96, label: 'Huge' },
        ],
        toolMemory.textSize,
        set('textSize'),
      );
    default:
      return null;
  }
}

/** Opens what can be chosen for the tool in the hand; pictures have nothing of the kind. */
export function openToolOptions(desk: SketchDesk, anchor: HTMLElement): void {
  const { tool } = desk;
  if (tool === 'img') return;
  toggleToolPopover(desk, anchor, 'Options', (close) => [
    optionsOf(desk, tool, close),
    sized(tool) && sizeRow(desk, tool),
  ]);
}

/** Opens the size of a tool alone. */
export function openSize(desk: SketchDesk, anchor: HTMLElement, tool: SizedTool): void {
  toggleToolPopover(desk, anchor, 'Size', () => sizeRow(desk, tool));
}
