import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';

/** A part of the description of a scene. */
export interface ScenePart {
  title: string;
  lines: readonly Child[];
}

const mostLines = 100;

/**
 * Describes a scene in lists. Screen readers read them, and they appear beside the scene when they get the focus by
 * keyboard. Everything that can be pressed in the scene has a button here.
 */
export function sceneWords(name: string, parts: readonly ScenePart[]): HTMLElement {
  const list = ({ title, lines }: ScenePart) => [
    buildElement('div', { class: 'play-words-title', 'aria-hidden': 'true' }, title),
    buildElement(
      'ul',
      { 'aria-label': title },
      lines.slice(0, mostLines).map((line) => buildElement('li', null, line)),
      lines.length > mostLines && buildElement('li', null, `and ${lines.length - mostLines} more`),
    ),
  ];
  const words = makeDiv('play-words', parts.filter(({ lines }) => lines.length > 0).map(list));
  words.role = 'group';
  words.ariaLabel = name;
  words.tabIndex = 0;
  return words;
}
