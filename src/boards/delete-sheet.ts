import { plural } from '#foundation/text.ts';
import './delete-sheet.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { buildRuleSelect } from '#pages/rules/rule-select.ts';

interface NamedTarget {
  id: string;
  name: string;
}

/** A column or list to delete, and what can happen to its items. */
export interface DeleteSheetSpec {
  what?: 'column' | 'list';
  name: string;
  noun: 'task' | 'goal';
  /** How many items it has now. */
  count: () => number;
  /** The places to which its items can move, and the one that is preselected. */
  others: readonly NamedTarget[];
  pick?: string | undefined;
  /** Other things that move with its items, or are deleted with them, such as "2 notes". */
  beside?: readonly string[];
  /** A further warning. */
  note?: string | undefined;
  /** Set if new tasks go to this list. Then another list has to replace it. */
  home?:
    | {
        others: readonly NamedTarget[];
        pick: string;
        done: (newDefaultId: string, moveToId: string | undefined) => void;
      }
    | undefined;
  move: (targetId: string) => void;
  remove: () => void;
  /** Called instead of opening the sheet if there is nothing to ask. */
  empty: () => void;
}

const inWords = (words: readonly string[]): string => new Intl.ListFormat('en-GB').format(words);

const optionsOf = (targets: readonly NamedTarget[]) => targets.map(({ id, name }) => ({ id, label: name }));

/** Asks what should happen to the items of a column or list before it is deleted. */
export function openDeleteSheet(spec: DeleteSheetSpec): void {
  const { what = 'column', name, noun, others, note, home, beside = [] } = spec;
  const count = spec.count();
  if (count === 0 && beside.length === 0 && !note && !home) {
    spec.empty();
    return;
  }
  const counted = plural(count, noun);
  const things = count ? [counted, ...beside] : beside;
  const canMove = others.length > 0;

  const radio = (label: string, isOn: boolean) =>
    buildElement('input', { type: 'radio', name: 'delete-choice', checked: isOn, 'aria-label': label });
  const moves = radio('Move them to', canMove);
  const leave = count ? `Delete the ${counted} too` : 'Leave them on no list';
  const removes = radio(beside.length ? 'Delete them too' : leave, !canMove);

  const moveTo = buildRuleSelect('Move to', optionsOf(others), spec.pick ?? '', () => {
    moves.checked = true;
  });
  moveTo.dataset.keepSelect = '';
  const newHome = buildRuleSelect(
    'New default list',
    optionsOf(home?.others ?? []),
    home?.pick ?? '',
    (id) => {
      moveTo.value = id;
    },
  );
  newHome.dataset.keepSelect = '';
  if (home) moveTo.value = newHome.value;

  const run = () => {
    close();
    const target = canMove && moves.checked ? moveTo.value : undefined;
    if (!target && spec.count() > count) {
      // Meanwhile somebody else has added items, which nobody has agreed to delete.
      openDeleteSheet(spec);
      return;
    }
    if (home) home.done(newHome.value, target);
    else if (target) spec.move(target);
    else spec.remove();
  };
  const close = openSheet({
    kind: 'delete-back',
    head: buildElement('h2', null, `Delete the "${name}" ${what}?`),
    body: [
      buildElement('p', null, things.length ? `It has ${inWords(things)}.` : 'It has no tasks.'),
      makeDiv(
        'delete-choices',
        home && buildElement('label', { class: 'delete-choice' }, 'New default list', newHome),
        canMove &&
          makeDiv(
            'delete-choice',
            buildElement('label', { class: 'delete-pick' }, moves, 'Move them to'),
            moveTo,
          ),
        buildElement(
          'label',
          { class: 'delete-choice delete-pick' },
          removes,
          removes.getAttribute('aria-label'),
        ),
      ),
      note && buildElement('p', { class: 'delete-note' }, note),
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Cancel'),
        makeButton('confirm-go', run, `Delete ${what}`),
      ),
    ],
  });
}
