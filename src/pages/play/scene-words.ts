import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';

/** Some of what a scene shows, under what it is there. */
export interface ScenePart {
  title: string;
  lines: readonly Child[];
}

const mostLines = 100;

/**
 * What a scene shows, as lists: for those who can't see it, and beside the picture for whoever comes there by key. What
 * can be pressed on the picture is a button here.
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
