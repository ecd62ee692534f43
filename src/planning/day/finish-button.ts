import { makeButton } from '#foundation/ui/element.ts';

/** Finishes a plan; once that is done, takes the mark of it back. */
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
