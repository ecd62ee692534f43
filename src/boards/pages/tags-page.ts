import './tags-page.css';
import { reactive } from '#foundation/signals.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { tabStrip } from '#foundation/ui/tab-strip.ts';
import { renderBlock } from '#pages/draw-block.ts';
import type { GridObject } from '#plan/pages/grid-query.ts';
import { tagDepth, tagLeaf } from '#plan/tasks/tag-paths.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { onLeavePage } from '#shell/shell-state.ts';

const kinds: readonly { id: GridObject; label: string }[] = [
  { id: 'task', label: 'Tasks' },
  { id: 'note', label: 'Notes' },
  { id: 'habit', label: 'Habits' },
  { id: 'project', label: 'Projects' },
  { id: 'goal', label: 'Goals' },
];

const itemsPerTag = 25;

/** What the page remembers. Editing ends when the person leaves the page. */
const memory = reactive<{ kind: GridObject; isEditing: boolean; renaming: string | undefined }>({
  kind: 'task',
  isEditing: false,
  renaming: undefined,
});
onLeavePage(() => {
  memory.isEditing = false;
  memory.renaming = undefined;
});

/** All items of a kind, with a column for each tag. */
function tagBoard({ store, host }: PageContext): Child {
  const { kind } = memory;
  return renderBlock(
    {
      id: 'tags-board',
      kind: 'grid',
      title: '',
      config: {
        objects: kind,
        columns: 'tag',
        sections: 'none',
        sort: kind === 'task' ? 'manual' : 'title',
        limit: itemsPerTag,
        seedColumns: store.tags.map((tag) => ({ key: tag, label: tag })),
      },
    },
    { store, host },
  );
}

function newTagField({ store }: PageContext): HTMLElement {
  const field = textInput('A new tag — errand, deep, home/kitchen');
  field.ariaLabel = 'A new tag';
  const add = () => {
    if (store.declareTag(field.value)) field.value = '';
  };
  return makeDiv('tag-new', field, addButton(field, add, 'Add tag', 'mini-btn is-main'));
}

function renamingRow({ store }: PageContext, tag: string): Child[] {
  const field = textInput('New name', tag);
  field.ariaLabel = 'New name';
  const finish = (save: boolean) => {
    memory.renaming = undefined;
    if (save) store.renameTag(tag, field.value);
  };
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.stopPropagation();
    finish(event.key === 'Enter');
  });
  queueMicrotask(() => field.select());
  return [
    field,
    makeButton('mini-btn is-main', () => finish(true), 'Rename'),
    makeButton('mini-btn', () => finish(false), 'Cancel'),
  ];
}

function plainRow({ store, go }: PageContext, tag: string): Child[] {
  const name = makeButton('tag-name', () => go('tasks', `tag:${tag}`), `#${tagLeaf(tag)}`);
  name.title = `#${tag} — show everything tagged this, including anything nested under it`;
  const rename = () => {
    memory.renaming = tag;
  };
  const remove = () => store.deleteTag(tag);
  return [
    name,
    makeButton('mini-btn', rename, 'Rename'),
    confirmButton({
      label: 'Delete',
      confirm: 'Remove it',
      title:
        'Removes the tag, and anything nested under it, from everything that carries it. Nothing else is deleted.',
      onConfirm: remove,
      key: `delete-tag:${tag}`,
    }),
  ];
}

/** The page with all tags and their items. */
export function renderTagsPage(context: PageContext): HTMLElement {
  const { store } = context;
  const { isEditing, renaming } = memory;
  const tags = store.tags;
  const flip = () => {
    memory.isEditing = !isEditing;
    memory.renaming = undefined;
  };
  const tabs = kinds.map(({ id, label }) => ({
    name: label,
    isOn: id === memory.kind,
    choose() {
      memory.kind = id;
    },
  }));
  const row = (tag: string) =>
    buildElement(
      'div',
      { class: 'tag-row wrap-row', style: { '--depth': tagDepth(tag) } },
      tag === renaming ? renamingRow(context, tag) : plainRow(context, tag),
    );
  return makeDiv(
    'view',
    buildElement('h1', { class: 'page-title' }, 'Tags'),
    makeDiv(
      'tags-bar wrap-row',
      tabStrip(tabs),
      makeButton(isEditing ? 'mini-btn on' : 'mini-btn', flip, isEditing ? 'Save' : 'Edit tags'),
    ),
    isEditing && newTagField(context),
    tags.length === 0 ? emptyText('No tags yet.') : isEditing ? tags.map(row) : tagBoard(context),
  );
}
