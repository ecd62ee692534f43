import { iconPaths } from '#foundation/ui/icons.ts';
import { alignLines, formLines, insertRule, toggleQuote } from './lines.ts';
import { currentListKind, indentListItem, type ListKind, outdentListItem, toggleList } from './lists.ts';
import type { ToolRowName } from './tool-rows.ts';
import type { WrittenText } from './written-text.ts';

interface ToolLook {
  title: string;
  /** What its button shows. */
  face: string;
  /** The path of the icon that compact tools show instead. */
  icon?: string;
  /** Whether it is behind the More button if there is only one row. */
  isExtra?: true;
  /** Whether it starts a group. */
  isFirst?: true;
}

export interface ButtonTool extends ToolLook {
  run: (text: WrittenText) => void;
  /** Whether its format is active at the caret. */
  isOn?: (text: HTMLElement) => boolean;
}

/** A menu in the toolbar. Each choice has a value and a label. */
export interface MenuTool extends ToolLook {
  choices: readonly (readonly [value: string, label: string])[];
  pick: (text: WrittenText, value: string) => void;
}

/** A button that opens a further row below the toolbar. */
export interface RowTool extends ToolLook {
  opens: ToolRowName;
}

const items = 'M10 6h10M10 12h10M10 18h10';
const dots = 'M5 5.6h.9v.9H5zM5 11.6h.9v.9H5zM5 17.6h.9v.9H5z';
const icons = {
  align: 'M4 6h16M4 12h10M4 18h13',
  bullets: items + dots,
  numbers: `${items}M4 4.6l1.5-.8v4.4M3.9 15.9c.3-1 2.6-1 2.4.4-.1.9-2.4 1.7-2.4 3.2h2.6`,
  checklist: 'M11 6.5h9M11 17.5h9M3.5 6.8l1.8 1.8 3-3.6M3.5 17.8l1.8 1.8 3-3.6',
  indent: 'M4 5h16M11 12h9M4 19h16M4 9.2L6.8 12 4 14.8',
  outdent: 'M4 5h16M11 12h9M4 19h16M6.8 9.2L4 12l2.8 2.8',
  quote:
    'M9.5 7C6.4 7.8 5 10 5 13v4h5v-5H7.3c.1-1.5.9-2.6 2.7-3.2zM18.5 7c-3.1.8-4.5 3-4.5 6v4h5v-5h-2.7c.1-1.5.9-2.6 2.7-3.2z',
  divider: 'M4 12h16M8 6h8M8 18h8',
};

function formatTool(face: string, title: string, command: string): ButtonTool {
  return {
    title,
    face,
    run: (text) => text.command(command),
    isOn: () => document.queryCommandState(command),
  };
}

function listTool(kind: ListKind, title: string, face: string, icon: string): ButtonTool {
  return {
    title,
    face,
    icon,
    run: (text) => text.reshape((body) => toggleList(body, kind)),
    isOn: (body) => currentListKind(body) === kind,
  };
}

/** All tools in their order. */
export const richTools: readonly (ButtonTool | MenuTool | RowTool)[] = [
  {
    title: 'Text style',
    face: 'Aa',
    choices: [
      ['p', 'Normal'],
      ['h1', 'Heading 1'],
      ['h2', 'Heading 2'],
      ['h3', 'Heading 3'],
      ['h6', 'Small'],
    ],
    pick: (text, form) => text.reshape((body) => formLines(body, form)),
  },
  { ...formatTool('B', 'Bold', 'bold'), isFirst: true },
  formatTool('I', 'Italic', 'italic'),
  formatTool('U', 'Underline', 'underline'),
  { ...formatTool('S', 'Strikethrough', 'strikeThrough'), isExtra: true },
  { title: 'Text color and highlight', face: 'A', opens: 'colours' },
  {
    title: 'Align',
    face: '',
    icon: icons.align,
    isExtra: true,
    choices: [
      ['left', 'Left'],
      ['center', 'Center'],
      ['right', 'Right'],
    ],
    pick: (text, side) => text.reshape((body) => alignLines(body, side)),
  },
  { ...listTool('bulleted', 'Bulleted list', '•', icons.bullets), isFirst: true },
  listTool('numbered', 'Numbered list', '1.', icons.numbers),
  listTool('checklist', 'Checklist', '☑', icons.checklist),
  {
    title: 'Indent (Tab)',
    face: '→',
    icon: icons.indent,
    isExtra: true,
    run: (text) => text.reshape(indentListItem),
  },
  {
    title: 'Outdent (Shift+Tab)',
    face: '←',
    icon: icons.outdent,
    isExtra: true,
    run: (text) => text.reshape(outdentListItem),
  },
  {
    title: 'Quote',
    face: '“',
    icon: icons.quote,
    isExtra: true,
    isFirst: true,
    run: (text) => text.reshape(toggleQuote),
  },
  {
    title: 'Divider',
    face: '—',
    icon: icons.divider,
    isExtra: true,
    run: (text) =>
      text.change(() => {
        const place = insertRule(text.body);
        if (place) getSelection()?.collapse(...place);
      }),
  },
  { title: 'Link', face: '🔗', icon: iconPaths.link, opens: 'link' },
];
