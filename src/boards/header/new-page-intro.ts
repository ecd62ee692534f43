import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

const steps = (): Child[] => [
  [
    'Press Arrange. Later you find it at the top right, as ',
    buildIcon(iconPaths.arrange, 16),
    ' or under ⋯.',
  ],
  'Open "+ Add a block" at the top, middle or bottom and pick one.',
  'Drag blocks to move them. Press Save when finished.',
];

/** Explains in three steps how to add blocks to a new page, with a button that starts arranging it. */
export function showNewPageIntro(noun: 'list' | 'view', onArrange: () => void): void {
  const open = () => {
    const arrange = makeButton(
      'mini-btn is-main',
      () => {
        close();
        onArrange();
      },
      'Arrange',
    );
    const close = openSheet({
      kind: 'page-intro-back',
      head: buildElement('h2', null, `Add blocks to your new ${noun}`),
      body: [
        buildElement(
          'ol',
          { class: 'page-intro-steps' },
          steps().map((step) => buildElement('li', null, makeSpan('', step))),
        ),
        makeDiv(
          'key-sheet-foot',
          makeButton('mini-btn', () => close(), 'Close'),
          arrange,
        ),
      ],
      focus: arrange,
    });
  };
  // The page below the sheet is still being drawn.
  queueMicrotask(open);
}
