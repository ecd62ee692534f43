import { type Child, makeButton } from '#foundation/ui/element.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';

/** Chooses pictures and PDF files, which are stored as soon as the item was created. */
export function attachControls(entry: { files: readonly File[] }, keepSoon: () => void): Child {
  const chooseFiles = () =>
    pickFiles('image/*,application/pdf', true, (files) => {
      entry.files = [...entry.files, ...files];
      keepSoon();
    });
  const attach = makeButton('text-btn is-adder', chooseFiles, '📎 Attach');
  attach.title = 'Add a picture or PDF';
  const files = entry.files.map((file) => {
    const drop = () => {
      entry.files = entry.files.filter((other) => other !== file);
      keepSoon();
    };
    const chip = makeButton('chip newitem-file', drop, `${file.name || 'Photo'} ×`);
    chip.title = 'Remove';
    return chip;
  });
  return [attach, files];
}
