import './assignee-editor.css';
import { sameContent } from '#foundation/plain-values.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { assigneeNameMax, cleanAssigneeName, findAssigneeByName } from '#plan/document/assignees.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { assigneeFace } from './assignee-face.ts';
import { pictureToAvatar } from './square-picture.ts';

const descriptionMax = 160;

/** What the editor begins with, and what follows. */
interface EditorOptions {
  /** The assignee to edit. Without it, a new one is created. */
  existing?: CustomAssignee;
  /** The initial name of a new assignee. */
  name?: string;
  onSaved?: (id: string) => void;
}

/** Opens the editor of a custom assignee. */
export function openAssigneeEditor(
  store: PlanStore,
  { existing, name = '', onSaved }: EditorOptions = {},
): void {
  let image = existing?.image;
  let isSaved = false;
  let close = () => {};
  const message = buildElement('div', { class: 'as-message', role: 'alert' });
  const picture = makeDiv('as-picture');
  const choosePicture = () =>
    pickFiles('image/*', false, async ([file]) => {
      if (!file) return;
      try {
        image = await pictureToAvatar(file);
        message.textContent = '';
        showPicture();
      } catch {
        message.textContent = 'That file isn’t a picture.';
      }
    });
  const removePicture = () => {
    image = undefined;
    showPicture();
    picture.querySelector('button')?.focus();
  };
  const showPicture = () => {
    const choose = makeButton(
      image ? 'as-picture-pick' : 'mini-btn',
      choosePicture,
      image ? assigneeFace({ name: '', image }, 56) : 'Add picture',
    );
    if (image) choose.ariaLabel = 'Change picture';
    setChildren(picture, choose, image && makeButton('mini-btn', removePicture, 'Remove picture'));
  };
  showPicture();

  const nameField = textInput('', existing?.name ?? name);
  nameField.maxLength = assigneeNameMax;
  const descriptionField = buildElement('textarea', {
    class: 'cmp-input',
    rows: 3,
    maxLength: descriptionMax,
    value: existing?.description ?? '',
  });

  const refuse = (why: string) => {
    message.textContent = why;
    nameField.focus();
  };
  const save = () => {
    const wanted = cleanAssigneeName(nameField.value);
    if (!wanted) return refuse('Give it a name.');
    const namesake = findAssigneeByName(store.data.settings.assignees, wanted);
    if (namesake && namesake.id !== existing?.id) return refuse(`You already have ${namesake.name}.`);
    const description = descriptionField.value;
    if (existing) {
      // What wasn't changed here is left out, because another device may have changed it.
      store.updateAssignee(existing.id, {
        name: wanted === existing.name ? undefined : wanted,
        description: description === (existing.description ?? '') ? undefined : description,
        image: image === existing.image ? undefined : (image ?? ''),
      });
    }
    const id = existing?.id ?? store.addAssignee(wanted, { description, image });
    isSaved = true;
    close();
    onSaved?.(id);
  };
  nameField.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    save();
  });

  const labelled = (label: string, control: HTMLElement) => {
    control.ariaLabel = label;
    return buildElement('label', { class: 'as-labelled' }, makeSpan('', label), control);
  };
  const head = buildElement('h2', null, existing ? 'Edit custom assignee' : 'New custom assignee');
  const body = makeDiv(
    'as-edit',
    picture,
    labelled('Name', nameField),
    labelled('Description', descriptionField),
    message,
    makeDiv('key-sheet-foot', makeButton('mini-btn is-main', save, 'Save')),
  );
  const entered = () => [nameField.value, descriptionField.value, image];
  const opened = entered();
  const show = () => {
    close = openSheet({
      kind: 'as-edit-back',
      head,
      body,
      focus: nameField,
      onClose() {
        if (!isSaved && !sameContent(entered(), opened)) actionToast('Discarded', 'Undo', show);
      },
    });
  };
  show();
  nameField.select();
}
