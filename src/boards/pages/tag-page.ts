import './tags-page.css';
import { renderLinkedColumns } from '#boards/linked/linked-columns.ts';
import { withCapital } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel, textInput } from '#foundation/ui/fields.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { emptyText, pageTrail } from '#foundation/ui/page-text.ts';
import { openSideWindow, settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { nameTaken } from '#plan/document/names.ts';
import { collectLinkedItems, withoutSecluded } from '#plan/links/linked-items.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { hasTag, normalizeTag } from '#plan/tasks/tag-paths.ts';
import { type CreateKind, openScreen } from '#shell/openers.ts';
import type { PageContext } from '#shell/page-builders.ts';

/** The tag in the address. It may be encoded twice if the address was written by hand. */
function tagOfQuery(query: string): string {
  try {
    return decodeURIComponent(query).trim().toLowerCase();
  } catch {
    return query.trim().toLowerCase();
  }
}

/** Renames a tag and opens its new page. An invalid name changes nothing. */
function rename({ store, go }: PageContext, tag: string, typed: string): void {
  const name = normalizeTag(typed);
  if (!name || name === tag) {
    return;
  }
  store.renameTag(tag, name);
  go('tag', name);
}

/** Turns a tag into a pillar. All items with the tag then belong to the pillar. */
function makeTagPillar({ store, go }: PageContext, tag: string): void {
  const { data } = store;
  const name = withCapital(tag);
  if (nameTaken(data, 'pillar', name)) return;
  const carriers = {
    task: data.tasks,
    habit: data.habits,
    note: data.notes,
    list: store.data.lists,
    notebook: store.data.notepads,
  } as const;
  const id = store.batch(`Made ${name} a pillar`, () => {
    const pillar = store.addPillar(name);
    for (const [kind, records] of Object.entries(carriers)) {
      for (const record of records.filter(({ tags }) => hasTag(tags, tag))) {
        store.setPillars(kind as keyof typeof carriers, record.id, [...pillarIdsOf(record), pillar.id]);
      }
    }
    for (const event of store.data.events.filter(({ sourceId }) => isLocalCalendarId(sourceId))) {
      if (!hasTag(event.tags, tag)) continue;
      const [first = pillar.id] = pillarIdsOf(event);
      store.updateLocalEvent(event.id, {
        pillarId: first,
        pillarIds: [...new Set([...pillarIdsOf(event), pillar.id])],
      });
    }
    return pillar.id;
  });
  go('pillar', id);
  undoToast(store, `${name} is a pillar now`);
}

function openTagSettings(context: PageContext, tag: string): void {
  const { store, go } = context;
  const nameField = () => {
    const field = textInput('Name', tag);
    field.ariaLabel = 'Name';
    field.addEventListener('change', () => {
      const name = normalizeTag(field.value);
      if (name && name !== tag) rename(context, tag, name);
      else field.value = tag;
    });
    return field;
  };
  const remove = () => {
    store.deleteTag(tag);
    go('tags');
    undoToast(store, `Removed #${tag}`);
  };
  openSideWindow({
    key: `tag:${tag}`,
    draw: () => ({
      kind: 'Tag',
      name: `#${tag}`,
      panes: [
        { id: 'general', label: 'General', body: [settingsRow('Name', nameField())] },
        {
          id: 'remove',
          label: 'Remove',
          danger: true,
          body: [
            settingsRow(
              'Remove this tag from everything',
              makeButton('mini-btn is-danger', remove, `Delete #${tag}`),
            ),
          ],
        },
      ],
    }),
  });
}

/** The page with all items that have a tag or one nested under it. */
export function renderTagPage(context: PageContext): HTMLElement {
  const { store, query, go, toast } = context;
  const tag = tagOfQuery(query);
  if (!tag) {
    return makeDiv(
      'view',
      makeButton('mini-btn', () => go('tags'), '← Tags'),
      emptyText('Not found'),
    );
  }
  const carries = ({ tags }: { tags?: readonly string[] }) => hasTag(tags, tag);
  const tests = {
    lists: carries,
    tasks: carries,
    habits: carries,
    notes: carries,
    events: carries,
    goals: carries,
  };
  const items = collectLinkedItems(store.data, withoutSecluded(store.data, tests));
  const create = (kind: CreateKind) => () => openScreen('openNew', store, { kind, tag, toast });

  const pillarName = withCapital(tag);
  const toPillar = makeButton('mini-btn', () => makeTagPillar(context, tag), 'Make this a pillar');
  if (nameTaken(store.data, 'pillar', pillarName)) {
    toPillar.disabled = true;
    toPillar.title = `There is already a pillar called ${tag}`;
  }
  const gear = makeButton('icon-btn', () => openTagSettings(context, tag), buildIcon(iconPaths.gear, 16));
  gear.title = `#${tag} Settings`;
  gear.ariaLabel = gear.title;
  const notebooks = store.data.notepads.filter(carries);
  return makeDiv(
    'view',
    pageTrail('Tags', () => go('tags'), `#${tag}`),
    makeDiv(
      'title-row wrap-row',
      buildElement(
        'h1',
        { class: 'page-title' },
        '#',
        renameableLabel(tag, '', (typed) => rename(context, tag, typed)),
      ),
      makeSpan('chip', 'Tag'),
      toPillar,
      gear,
    ),
    renderLinkedColumns(store, items, {
      go,
      add: { tasks: create('task'), notes: create('note'), habits: create('habit'), events: create('event') },
    }),
    notebooks.length > 0 &&
      buildElement(
        'section',
        { class: 'linked-col tag-notebooks' },
        buildElement('header', null, buildElement('h2', null, 'Notebooks')),
        notebooks.map((notebook) =>
          makeButton(
            'linked-line',
            () => go(...notebookRoute(notebook)),
            renderGlyph(notebook.glyph || '▤'),
            notebook.name,
          ),
        ),
      ),
  );
}
