import { makeButton } from '#foundation/ui/element.ts';

/** The button that marks a plan as finished, or as unfinished again. */
export function finishButton(
  className: string,
  isPlanned: boolean,
  onFinish: () => void,
  onUnplan: () => void,
): HTMLButtonElement {
  const button = makeButton(
    `${className}${isPlanned ? ' is-planned' : ''}`,
    isPlanned ? onUnplan : onFinish,
    isPlanned ? 'Planned ✓' : 'Finish',
  );
  if (isPlanned) button.title = 'Mark not planned';
  return button;
}
