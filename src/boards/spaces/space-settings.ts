import { plural } from '#foundation/text.ts';
import './space-settings.css';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { latest, recordById } from '#foundation/records.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { memo } from '#foundation/ui/parts.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { calendarName } from '#plan/calendar/calendar-sources.ts';
import type { Space } from '#plan/document/board-types.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { sortedSpaces } from '#plan/lists/current-space.ts';
import { containerOfThing } from '#plan/lists/spaces.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import type { SpaceItemKind } from '#store/operations/lists/spaces.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { spaceDot } from './space-switcher.ts';

const mostLetters = 40;

/** An item that can belong to a space. */
interface SpaceItem {
  kind: SpaceItemKind;
  id: string;
  name: string;
  glyph?: string | undefined;
  spaceId?: string | undefined;
}

/** The menu that moves an item to a space, or out of all spaces. */
export function spaceSelect(store: PlanStore, { kind, id, name, spaceId }: SpaceItem): HTMLSelectElement {
  const choices = [
    { id: '', label: 'Personal' },
    ...sortedSpaces(store.data).map((space) => ({ id: space.id, label: space.name })),
  ];
  const current = recordById(store.data.spaces, spaceId)?.id ?? '';
  return selectControl(`Space for ${name}`, current, choices, (picked) =>
    store.setSpace(kind, id, picked || undefined),
  );
}

function nameInput(placeholder: string, label: string, value = ''): HTMLInputElement {
  const input = textInput(placeholder, value);
  input.maxLength = mostLetters;
  input.ariaLabel = label;
  return input;
}

/** The form for a new space. Its text is kept while other spaces are changed. */
const newSpaceRow = memo(
  () => 'new space',
  (store: PlanStore): HTMLElement => {
    const input = nameInput('New space, like Riverside Studio', 'New space name');
    const add = () => {
      if (store.addSpace(input.value)) input.value = '';
      else input.setAttribute('aria-invalid', 'true');
    };
    input.addEventListener('input', () => input.removeAttribute('aria-invalid'));
    return makeDiv('space-row', input, addButton(input, add, '+ New space'));
  },
);

function spaceRow(store: PlanStore, space: Space): HTMLElement {
  const { id } = space;
  const nameNow = () => latest(store.data.spaces, space).name;
  const input = nameInput('Name', 'Space name', space.name);
  input.addEventListener('change', () => {
    if (!store.updateSpace(id, { name: input.value })) input.value = nameNow();
  });
  const remove = () => {
    const name = nameNow();
    const count = store.deleteSpace(id);
    const things = plural(count, 'thing');
    undoToast(store, count ? `Deleted ${name} · ${things} back to Personal` : `Deleted ${name}`);
  };
  const button = removeButton(`Delete ${space.name}`, remove, {
    className: 'mini-btn is-danger',
    title: '',
    face: 'Delete',
  });
  return makeDiv('space-row', spaceDot(store.data, id), input, button);
}

/** All items that can belong to a space, grouped by kind. */
function filedItems(store: PlanStore): Readonly<Record<string, SpaceItem[]>> {
  const { data } = store;
  const { shareSpaces = {} } = data.settings;
  return {
    Lists: listBoards(data)
      .filter(({ kind }) => kind === 'list')
      .map(({ id, name, glyph }) => ({
        kind: 'list',
        id,
        name,
        glyph,
        spaceId: recordById(data.lists, id)?.spaceId,
      })),
    Notebooks: sortedBy(store.data.notepads, ({ order }) => order, compareKeys).map((notebook) => ({
      kind: 'notebook',
      ...notebook,
    })),
    Goals: data.goals
      .filter(({ archivedAt, title }) => !archivedAt && title.trim())
      .map(({ id, title, spaceId }) => ({ kind: 'goal', id, name: title, spaceId })),
    Habits: data.habits
      // On a list or goal, a habit is in the space of that, unless it still has one of its own.
      .filter((habit) => isHabitTracking(habit) && (habit.spaceId || !containerOfThing(data, { habit })))
      .map(({ id, label, spaceId }) => ({ kind: 'habit', id, name: label, spaceId })),
    Calendars: store.data.calendar.sources
      .filter(({ enabled }) => enabled)
      .map((source) => ({
        kind: 'source',
        id: source.id,
        name: calendarName(source),
        spaceId: source.spaceId,
      })),
    'Shared with you': (framePieces.sharing?.(store)?.incoming() ?? []).map(({ id, name }) => ({
      kind: 'share',
      id,
      name: name || 'Untitled',
      spaceId: shareSpaces[id],
    })),
  };
}

const card = (...content: Child[]) => buildElement('section', { class: 'space-card' }, content);

/** The settings for creating, renaming and deleting spaces, and for choosing what belongs to them. */
export function renderSpacesSettings(store: PlanStore): HTMLElement {
  const spaces = sortedSpaces(store.data);
  const itemRow = (item: SpaceItem) =>
    makeDiv(
      'space-row',
      makeDiv('space-item', item.glyph && [renderGlyph(item.glyph), ' '], item.name),
      spaceSelect(store, item),
    );
  const groups = spaces.length > 0 ? Object.entries(filedItems(store)) : [];
  return makeDiv(
    'space-cards',
    card(
      newSpaceRow(store),
      spaces.map((space) => spaceRow(store, space)),
      spaces.length === 0 && makeDiv('space-none', 'No spaces yet. Everything is Personal.'),
    ),
    groups.map(([heading, items]) =>
      items.length > 0 ? card(buildElement('h3', null, heading), items.map(itemRow)) : null,
    ),
  );
}
