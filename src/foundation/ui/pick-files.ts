import { buildElement } from './element.ts';

/** Lets the person choose files of the given types. `onPick` isn't called if they choose none. */
export function pickFiles(accept: string, several: boolean, onPick: (files: File[]) => void): void {
  const input = buildElement('input', { type: 'file', accept, multiple: several, hidden: true });
  const end = () => {
    const files = [...(input.files ?? [])];
    input.remove();
    if (files.length > 0) onPick(files);
  };
  input.addEventListener('change', end);
  input.addEventListener('cancel', end);
  // Some browsers drop a file field that isn't on the page.
  document.body.append(input);
  input.click();
}
