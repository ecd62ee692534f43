/*
 * Builds the switches and choices for how cards look inside a block. Parts are stored by what is
 * hidden, so a part that is new or was never touched starts as shown. Rows appear just for the
 * kinds of item that the caller names.
 */
import { configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import type { BlockSettingsContext } from '#pages/block-kinds.ts';
import { textFonts, textPaperStyles, textSizes } from '#plan/notes/note-looks.ts';
import {
  type DisplayOption,
  habitCardParts,
  noteCardParts,
  noteCardStyles,
  taskCardParts,
} from '#plan/pages/display-options.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';

type CardKind = 'task' | 'habit' | 'note';

/**
 * `key` is the property within `noteLook`, and `usual` is what the row shows while nothing is
 * stored for it.
 */
const noteLooks: readonly { key: string; label: string; choices: readonly DisplayOption[]; usual: string }[] =
  [
    { key: 'style', label: 'Style', choices: noteCardStyles, usual: 'folded' },
    { key: 'paper', label: 'Paper', choices: textPaperStyles, usual: 'plain' },
    { key: 'size', label: 'Text size', choices: textSizes, usual: 'medium' },
    { key: 'font', label: 'Font', choices: textFonts, usual: 'app' },
  ];

/** The settings for what cards in a block show and how they look, for each kind of item that the block can hold. */
export function cardFieldsPane(context: BlockSettingsContext, kinds: readonly string[]): HTMLElement[] {
  const { store, block, write } = context;
  const { hide, noteLook } = block.config;
  // Anything but a list counts as nothing hidden.
  const hidden: unknown[] = Array.isArray(hide) ? hide : [];
  const look = (noteLook ?? {}) as Record<string, string>;

  const partRows = (kind: CardKind, head: string, parts: readonly DisplayOption[]) => {
    if (!kinds.includes(kind)) return [];
    return [
      configSectionHead(head),
      ...parts.map(({ id, label }) => {
        // The kind is part of the entry, so tasks and notes can hide parts with the same id
        // separately. With `hide` at `['task:est']`, that switch is off, and flipping it writes
        // `[]`.
        const entry = `${kind}:${id}`;
        const isOn = !hidden.includes(entry);
        const flip = () =>
          write({ hide: isOn ? [...hidden, entry] : hidden.filter((other) => other !== entry) });
        return switchRow({ label, on: isOn, flip });
      }),
    ];
  };
  return [
    ...partRows('task', 'Tasks', visibleFieldOptions(store.data, taskCardParts)),
    ...partRows('habit', 'Habits', habitCardParts),
    ...partRows('note', 'Notes', noteCardParts),
    ...(kinds.includes('note')
      ? noteLooks.map(({ key, label, choices, usual }) =>
          selectRow(label, look[key] ?? usual, choices, (picked) =>
            write({ noteLook: { ...look, [key]: picked } }),
          ),
        )
      : []),
  ];
}
