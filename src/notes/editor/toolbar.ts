import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import type { RichEditorOptions } from './editor-options.ts';
import { keepToOneRow } from './tool-fit.ts';
import type { ToolRows } from './tool-rows.ts';
import { type ButtonTool, type MenuTool, type RowTool, richTools } from './tools.ts';
import type { WrittenText } from './written-text.ts';

function faceOf({ face, icon }: ButtonTool | MenuTool | RowTool, isCompact: boolean): Node {
  return isCompact && icon ? buildIcon(icon, 18) : makeSpan('rich-letter', face);
}

function classOf({ isExtra, isFirst }: ButtonTool | MenuTool | RowTool, kind: string): string {
  return ['rich-tool', kind, isExtra && 'is-extra', isFirst && 'is-first'].filter(Boolean).join(' ');
}

function menuOf(tool: MenuTool, text: WrittenText, isCompact: boolean): HTMLElement {
  const { title, choices, pick } = tool;
  const select = buildElement(
    'select',
    { class: 'rich-tool-select', title, 'aria-label': title },
    buildElement('option', { value: '' }, title),
    choices.map(([value, label]) => buildElement('option', { value }, label)),
  );
  select.addEventListener('change', () => {
    const { value } = select;
    select.selectedIndex = 0;
    if (value) pick(text, value);
  });
  return makeDiv(classOf(tool, isCompact ? 'is-box' : 'is-menu'), isCompact && faceOf(tool, true), select);
}

/** A button that doesn't take the focus from the text when it is pressed. */
function toolButton(
  className: string,
  title: string,
  face: Node | string,
  run?: () => void,
): HTMLButtonElement {
  const button = makeButton(className, run, face);
  button.title = title;
  button.ariaLabel = title;
  button.addEventListener('mousedown', (event) => event.preventDefault());
  return button;
}

function rowButton(tool: RowTool, rows: ToolRows, isCompact: boolean): HTMLElement {
  const open = () => rows.toggle(tool.opens);
  const button = toolButton(classOf(tool, 'icon-btn'), tool.title, faceOf(tool, isCompact), open);
  rows.openBy(button, tool.opens);
  return button;
}

function showState(button: HTMLElement, isOn: boolean): void {
  button.ariaPressed = String(isOn);
  button.classList.toggle('on', isOn);
}

function moreButton(tools: HTMLElement): HTMLElement {
  const more = toolButton('rich-tool icon-btn rich-more', 'More formatting', '⋯');
  more.ariaExpanded = 'false';
  tools.classList.add('is-one-line');
  keepToOneRow(tools, more);
  return more;
}

/** Lets the arrow keys move between the tools, so that only one of them is a tab stop. */
function moveByArrows(tools: HTMLElement): void {
  const stops = [...tools.querySelectorAll<HTMLElement>('button, select')];
  const reach = (tool: EventTarget | null | undefined) => {
    for (const stop of stops) stop.tabIndex = stop === tool ? 0 : -1;
  };
  reach(stops[0]);
  tools.addEventListener('focusin', ({ target }) => {
    if (stops.some((stop) => stop === target)) reach(target);
  });
  tools.addEventListener('keydown', (event) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const shown = stops.filter((stop) => stop.checkVisibility());
    const at = shown.indexOf(event.target as HTMLElement);
    if (!step || at < 0) return;
    event.preventDefault();
    event.stopPropagation();
    shown[(at + step + shown.length) % shown.length]?.focus();
  });
}

/** Creates the toolbar of a text. */
export function makeToolbar(text: WrittenText, rows: ToolRows, options: RichEditorOptions): HTMLElement {
  const { compactTools = false, oneLine = false } = options;
  const states: (() => void)[] = [];
  const buttonOf = (tool: ButtonTool) => {
    const face = faceOf(tool, compactTools);
    const button = toolButton(classOf(tool, 'icon-btn'), tool.title, face, () => tool.run(text));
    const { isOn } = tool;
    if (isOn) states.push(() => showState(button, isOn(text.body)));
    return button;
  };
  text.onSelect = () => {
    for (const show of states) show();
  };

  const tools = buildElement('div', {
    class: compactTools ? 'rich-tools is-compact' : 'rich-tools',
    role: 'toolbar',
    'aria-label': 'Formatting',
  });
  for (const tool of richTools) {
    if ('choices' in tool) tools.append(menuOf(tool, text, compactTools));
    else tools.append('opens' in tool ? rowButton(tool, rows, compactTools) : buttonOf(tool));
  }
  if (oneLine) tools.append(moreButton(tools));
  else if (!compactTools) tools.append(makeSpan('rich-spacer'));
  moveByArrows(tools);
  return tools;
}
