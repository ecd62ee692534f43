import type { ClockTime } from '#foundation/basic-types.ts';
import { buildElement, makeButton } from '#foundation/ui/element.ts';
import { fieldPopoverFoot, openFieldPopover } from '#foundation/ui/field-popover.ts';

/**
 * Opens a field for typing a time beside a control. `onPick` is called with null if the time is removed. The button
 * that saves the window around also saves a new time.
 */
export function openTimePicker(
  anchor: HTMLElement,
  time: ClockTime | null | undefined,
  onPick: (time: ClockTime | null) => void,
): void {
  const field = buildElement('input', {
    class: 'cmp-input',
    type: 'time',
    value: time ?? '',
    autofocus: true,
    'aria-label': 'Time',
  });
  const onPressBeside = (isSaving: boolean) => {
    if (isSaving && field.value && field.value !== time) onPick(field.value);
  };
  openFieldPopover(
    anchor,
    (close) => {
      const save = () => {
        if (!field.reportValidity() || !field.value) return;
        close();
        onPick(field.value);
      };
      field.addEventListener('keydown', (event) => {
        if (event.key !== 'Enter') return;
        // The same key would also press the button that gets the focus.
        event.preventDefault();
        save();
      });
      const clear = () => {
        close();
        onPick(null);
      };
      return [
        field,
        fieldPopoverFoot({ cancel: close, save }, time && makeButton('mini-btn', clear, 'No time')),
      ];
    },
    'Choose a time',
    'right',
    onPressBeside,
  );
}
