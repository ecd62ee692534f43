import './board-keywords.css';
import './smart-add-settings.css';
import { compareNames } from '#foundation/ordering.ts';
import { foldSpaces } from '#foundation/text.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { selectControl, switchRow } from '#foundation/ui/setting-rows.ts';
import type { SmartKeyword } from '#plan/document/settings-types.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { resolveKeywordDestination } from '#plan/typing/destinations.ts';
import { type PrefixKind, readTypeLetters, type TypeLetters } from '#plan/typing/type-letters.ts';
import { readSmartAddPrefs } from '#plan/typing/typed-line.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { takenText } from './board-keywords.ts';

const kinds: readonly { id: PrefixKind; label: string; article: string }[] = [
  { id: 'task', label: 'Task', article: 'a' },
  { id: 'event', label: 'Event', article: 'an' },
  { id: 'note', label: 'Note', article: 'a' },
];

/** The reason why a letter can't be the prefix of a kind, or undefined if it can. */
export function checkTypeLetter(
  letters: TypeLetters['letters'],
  kind: PrefixKind,
  typed: string,
): string | undefined {
  const letter = typed.trim().toLowerCase();
  const shown = letter.toUpperCase();
  if (!/^[a-z]$/.test(letter)) return 'One letter, A to Z.';
  if (letter === 'a' || letter === 'i') return `“${shown}” starts too many sentences. Pick another.`;
  const other = kinds.find(({ id }) => id !== kind && letters[id] === letter);
  return other && `“${shown}” is already ${other.article} ${other.id}.`;
}

interface Settings {
  readonly store: PlanStore;
  /** Changes one of the settings for smart add. */
  readonly change: (changes: Record<string, unknown>) => void;
}

const card = (...content: Child[]) => buildElement('section', { class: 'smart-card' }, content);

function lettersRow({ store, change }: Settings): HTMLElement {
  const lettersNow = () => readTypeLetters(store.data).letters;
  const refusal = makeDiv('keyword-taken');
  refusal.role = 'alert';
  const fields = kinds.map(({ id, label }) => {
    const field = textInput('', lettersNow()[id].toUpperCase());
    field.maxLength = 1;
    field.ariaLabel = `Letter for ${label}`;
    // The field is full, and would take no other letter.
    field.addEventListener('click', () => field.select());
    field.addEventListener('change', () => {
      const letters = lettersNow();
      const reason = checkTypeLetter(letters, id, field.value);
      // The message moves the elements below it, one of which the person may just be pressing.
      afterPointerUp(() => {
        refusal.textContent = reason ?? '';
      });
      if (reason) field.value = letters[id].toUpperCase();
      else change({ letters: { ...letters, [id]: field.value.trim().toLowerCase() } });
    });
    return buildElement('label', null, field, label);
  });
  return makeDiv('', makeDiv('smart-letters', fields), refusal);
}

function keywordRow({ store }: Settings, keyword: SmartKeyword): HTMLElement {
  const destination = resolveKeywordDestination(store.data, keyword);
  const removeIt = () => store.removeSmartKeyword(keyword.word);
  const remove = removeButton(`Remove ${keyword.word}`, removeIt, { className: 'mini-btn', face: 'Remove' });
  return makeDiv(
    'smart-word',
    buildElement('b', null, keyword.word),
    makeSpan('smart-place', '→'),
    makeSpan(destination ? 'smart-place' : 'smart-place is-gone', destination?.name ?? 'A list that’s gone'),
    remove,
  );
}

/** The form for a new keyword and its list. Its content is kept until it is added, even if other settings change. */
function newKeywordRow({ store }: Settings): HTMLElement {
  const begun = ownSignal('begun keyword', { word: '', place: '' }).value;
  const word = textInput('Word', begun.word);
  word.ariaLabel = 'Keyword';
  word.addEventListener('input', () => {
    begun.word = word.value;
  });
  const boards = listBoards(store.data);
  const choices = boards.map(({ kind, id, name }) => ({ id: `${kind}:${id}`, label: name }));
  const chosen = choices.find(({ id }) => id === begun.place) ?? choices[0];
  const place = selectControl('List', chosen?.id ?? '', choices, (id) => {
    begun.place = id;
  });
  const refused = ownSignal('keyword refused', '');
  const refusal = makeDiv('keyword-taken', refused.value);
  refusal.role = 'alert';
  const add = () => {
    const typed = foldSpaces(word.value);
    const board = boards.find(({ kind, id }) => place.value === `${kind}:${id}`);
    if (!typed || !board) return;
    const taken = store.addSmartKeyword(typed, board.kind, board.id);
    refused.value = taken ? takenText(typed, taken.takenBy) : '';
    if (!taken) begun.word = word.value = '';
  };
  return makeDiv('smart-add', word, place, addButton(word, add, 'Add'), refusal);
}

/** The settings for how a typed line is understood: letters for kinds, dates, and keywords that file tasks on lists. */
export function renderSmartAddSettings(store: PlanStore): HTMLElement {
  const change: Settings['change'] = (changes) =>
    store.updateSettings({ smartAdd: { ...store.data.settings.smartAdd, ...changes } });
  const settings: Settings = { store, change };
  const letters = readTypeLetters(store.data);
  const prefs = readSmartAddPrefs(store.data);
  const readingRow = (label: string, key: keyof typeof prefs) =>
    switchRow({ label, on: prefs[key], flip: () => change({ [key]: !prefs[key] }) });
  const keywords = [...store.smartKeywords].sort((a, b) => compareNames(a.word, b.word));
  return makeDiv(
    'smart-cards',
    card(
      switchRow({ label: 'Type letters', on: letters.on, flip: () => change({ typeLetters: !letters.on }) }),
      letters.on && lettersRow(settings),
    ),
    card(
      readingRow('Understand dates and times', 'dates'),
      readingRow('Keep date words in the title', 'keepDateWords'),
      readingRow('File by keywords', 'keywords'),
    ),
    card(
      // This comes first, so that the button is still under the pointer when the next word is typed.
      newKeywordRow(settings),
      keywords.map((keyword) => keywordRow(settings, keyword)),
    ),
  );
}
