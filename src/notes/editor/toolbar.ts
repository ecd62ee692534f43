import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { openRichColourPop } from './colour-row.ts';
import type { RichEditorOptions } from './editor-options.ts';
import { openRichLinkPop } from './link-row.ts';
import { keepToOneRow } from './tool-fit.ts';
import { type ButtonTool, type MenuTool, type RowTool, richTools } from './tools.ts';
import type { WrittenText } from './written-text.ts';

/** What stands with a text: its tools, and the two rows that some of them open. */
export interface Toolbar {
  tools: HTMLElement;
  colours: HTMLElement;
  link: HTMLElement;
  openLink: () => void;
}

const keepFocus = (event: MouseEvent) => event.preventDefault();

function faceOf({ face }: ButtonTool | MenuTool | RowTool): Node {
  return 'icon' in face ? buildIcon(face.icon, 18) : makeSpan('rich-letter', face.letter);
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
  return makeDiv(classOf(tool, isCompact ? 'is-box' : 'is-menu'), isCompact && faceOf(tool), select);
}

/** Lets the arrow keys move through the tools, of which the Tab key reaches one. */
function moveByArrows(tools: HTMLElement): void {
  const stops = () =>
    [...tools.querySelectorAll<HTMLElement>('.rich-tool:is(button), .rich-tool select')].filter((tool) =>
      tool.checkVisibility(),
    );
  const reach = (tool: HTMLElement | undefined) => {
    for (const each of tools.querySelectorAll<HTMLElement>('.rich-tool:is(button), .rich-tool select')) {
      each.tabIndex = each === tool ? 0 : -1;
    }
  };
  reach(stops()[0] ?? tools.querySelector<HTMLElement>('.rich-tool select') ?? undefined);
  tools.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement && stops().includes(target)) reach(target);
  });
  tools.addEventListener('keydown', (event) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const all = stops();
    const at = all.indexOf(event.target as HTMLElement);
    if (!step || at < 0) return;
    event.preventDefault();
    event.stopPropagation();
    all[(at + step + all.length) % all.length]?.focus();
  });
}

/** Makes the tools for a text. */
export function makeToolbar(text: WrittenText, options: RichEditorOptions): Toolbar {
  const { compactTools = false, oneLine = false } = options;
  const colours = buildElement('div', { class: 'rich-row', hidden: true, onMouseDown: keepFocus });
  const link = buildElement('div', { class: 'rich-row', hidden: true });
  let textColour: string | null = null;

  const rowButtons = new Map<HTMLElement, HTMLButtonElement>();
  const show = (row: HTMLElement, isShown: boolean) => {
    row.hidden = !isShown;
    const button = rowButtons.get(row);
    if (button) button.ariaExpanded = String(isShown);
  };
  const closeColours = () => show(colours, false);
  const closeLink = () => show(link, false);
  const toggleColours = () => {
    closeLink();
    if (!colours.hidden) return closeColours();
    const picked = (colour: string | null | undefined) => {
      if (colour !== undefined) {
        textColour = colour;
        rowButtons.get(colours)?.style.setProperty('--text-colour', colour ?? '');
      }
      closeColours();
    };
    setChildren(colours, openRichColourPop(text, textColour, picked));
    show(colours, true);
  };
  const toggleLink = () => {
    closeColours();
    if (!link.hidden) return closeLink();
    const { row, field } = openRichLinkPop(text, closeLink);
    setChildren(link, row);
    show(link, true);
    field.focus();
  };

  const states: (() => void)[] = [];
  const buttonOf = (tool: ButtonTool | RowTool) => {
    const isRow = 'opens' in tool;
    const run = isRow ? (tool.opens === 'link' ? toggleLink : toggleColours) : () => tool.run(text);
    const button = makeButton(classOf(tool, 'icon-btn'), run, faceOf(tool));
    button.title = tool.title;
    button.ariaLabel = tool.title;
    button.addEventListener('mousedown', keepFocus);
    if (isRow) {
      button.classList.add(`opens-${tool.opens}`);
      button.ariaExpanded = 'false';
      rowButtons.set(tool.opens === 'link' ? link : colours, button);
    } else if (tool.isOn) {
      const { isOn } = tool;
      states.push(() => {
        const on = isOn(text.body);
        button.ariaPressed = String(on);
        button.classList.toggle('on', on);
      });
    }
    return button;
  };

  const tools = buildElement(
    'div',
    { class: 'rich-tools', role: 'toolbar', 'aria-label': 'Formatting' },
    richTools.map((tool) => ('choices' in tool ? menuOf(tool, text, compactTools) : buttonOf(tool))),
  );
  if (compactTools) tools.classList.add('is-compact');
  if (oneLine) {
    const more = makeButton('rich-tool icon-btn rich-more', null, '⋯');
    more.title = 'More formatting';
    more.ariaLabel = 'More formatting';
    more.ariaExpanded = 'false';
    more.addEventListener('mousedown', keepFocus);
    tools.classList.add('is-one-line');
    tools.append(more);
    keepToOneRow(tools, more);
  } else if (!compactTools) {
    tools.append(makeSpan('rich-spacer'));
  }
  moveByArrows(tools);
  text.onSelect = () => {
    for (const show of states) show();
  };
  return { tools, colours, link, openLink: toggleLink };
}
