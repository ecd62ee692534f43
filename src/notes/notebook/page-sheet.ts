/*
 * Builds the writing view of one notebook page: title and buttons on top, then the color picker if
 * it is open, sketches, the text editor and attachments. The elements show the page and the shared
 * values of `notebook-state` as they were when the sheet was built, and their handlers write to
 * the store or to those values. The key from `pageEditorKey` ties the editor to the buttons:
 * unsaved text is flushed under it before the page is deleted or opened large.
 */
import './page-sheet.css';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { renderAttachmentStrip } from '#notes/attachments/item-attachments.ts';
import { flushRichSave } from '#notes/editor/drafts.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { noteColourPicker } from '#notes/note-colours.ts';
import { addSketchButton, sketchBlocks } from '#notes/sketch/note-sketches.ts';
import { noteText } from '#notes/store-text.ts';
import type { Note } from '#plan/document/note-types.ts';
import { openScreen } from '#shell/openers.ts';
import { begunPage, colouredPage, rememberNotebookPage, renamedSection } from './notebook-state.ts';
import { pageEditorKey, type Workspace } from './workspace-parts.ts';

const sketchHeight = 520;

/** A button that opens something in a large window. Pressing it doesn't take the focus from the text. */
export function popOpenButton(onPress: () => void): HTMLButtonElement {
  const button = makeButton('icon-btn np-pop', onPress, buildIcon(iconPaths.expand, 15));
  button.title = button.ariaLabel = 'Pop it open';
  button.addEventListener('mousedown', (event) => event.preventDefault());
  return button;
}

function titleField({ store }: Workspace, page: Note): HTMLInputElement {
  let before = page.title;
  const keepTyped = storingShown((title: string) => store.updatePage(page.id, { title }));
  // Typed text is stored immediately. Everything that is typed until the field is left is one step to undo.
  const finish = () => {
    const title = field.value;
    // Typing has already stored the new title, so the old one is put back first and the batch then
    // holds the whole change. If `before` is "Trip" and "Trip to Rome" was typed, the store goes
    // back to "Trip", and the batch changes it to "Trip to Rome" in one step.
    store.updatePage(page.id, { title: before });
    store.batch('Renamed a page', () => store.updatePage(page.id, { title }));
    // The same field can be edited again without being rebuilt, and the next step to undo starts
    // from this title.
    before = title;
  };
  const field = buildElement('input', {
    class: 'np-title',
    type: 'text',
    placeholder: 'Page title',
    'aria-label': 'Page title',
    autocomplete: 'off',
    spellcheck: true,
    value: page.title,
    onInput: () => keepTyped(field.value),
    onChange: finish,
    onKeyDown: (event) => {
      event.stopPropagation();
      // An Enter that confirms a composition belongs to the input method and must not leave the
      // field.
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      // Moving the focus away also makes the browser fire `change` if the title was edited, so
      // `finish` runs for Enter too.
      field.closest('.np-sheet')?.querySelector<HTMLElement>('.rich-body')?.focus();
    },
  });
  // The id is cleared so that a new page takes the focus just once, not at each redraw. While a
  // section is being renamed, it is kept for a later build, because the name field needs the focus
  // first.
  if (begunPage.id === page.id && !renamedSection.value) {
    begunPage.id = undefined;
    // The field isn't in the document yet, and an element outside it can't take the focus.
    queueMicrotask(() => field.focus());
  }
  return field;
}

function colourButton({ id, colour }: Note): HTMLButtonElement {
  // One shared value holds the page whose picker is open, so opening it for one page closes it for
  // another.
  const isOpen = colouredPage.value === id;
  const flip = () => {
    colouredPage.value = isOpen ? undefined : id;
  };
  const button = makeButton(
    'icon-btn',
    flip,
    buildElement('span', { class: colour ? `np-colour nc-${colour}` : 'np-colour' }),
  );
  button.title = 'The color of this whole note, not its words';
  button.ariaLabel = 'Note Color';
  button.ariaExpanded = String(isOpen);
  return button;
}

function deleteButton(workspace: Workspace, page: Note): HTMLElement {
  const { store, notebook } = workspace;
  return confirmButton({
    label: 'Delete page',
    confirm: 'Delete this page',
    className: 'np-add',
    key: `delete-page:${page.id}`,
    onConfirm: () => {
      // The editor's waiting text has to be stored while the page still exists, so this comes
      // before the deletion.
      flushRichSave(pageEditorKey(workspace, page));
      store.deletePage(page.id);
      if (page.sectionId) rememberNotebookPage(notebook.id, page.sectionId);
      undoToast(store, 'Deleted');
    },
  });
}

/** The open page of a notebook, for writing. */
export function notebookSheet(workspace: Workspace, page: Note, isOnlyPage: boolean): HTMLElement {
  const { store, key, compact, look } = workspace;
  const { id, colour } = page;
  // With a key such as `box:7`, the editor gets `toolsWhenLarge` and no `fill`. Elsewhere `fill`
  // is on unless the workspace is compact or its look has lines.
  const isInBox = key.startsWith('box:');
  const popOpen = () => {
    flushRichSave(pageEditorKey(workspace, page));
    openScreen('openNote', store, id, undefined, { large: true });
  };
  const pickColour = (picked: string | undefined) =>
    store.batch('Changed the color', () => store.updatePage(id, { colour: picked }));
  return makeDiv(
    colour ? `np-sheet nc-${colour}` : 'np-sheet',
    makeDiv(
      'np-sheet-head wrap-row',
      titleField(workspace, page),
      makeDiv(
        'np-sheet-acts wrap-row',
        colourButton(page),
        addSketchButton(store, id, 'np-add', '✏️ Sketch'),
        !isOnlyPage && deleteButton(workspace, page),
        popOpenButton(popOpen),
      ),
    ),
    colouredPage.value === id && noteColourPicker(colour, pickColour),
    sketchBlocks(store, id, sketchHeight),
    createRichEditor({
      key: pageEditorKey(workspace, page),
      placeholder: 'Write anything…',
      look: { ...look, fill: !compact && !isInBox && !look?.lines },
      toolsWhenLarge: isInBox,
      ...noteText(store, page),
    }),
    renderAttachmentStrip(store, { kind: 'note', id }),
  );
}
