import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { addLinkButton, linkChip } from '#foundation/ui/link-chips.ts';
import { openLinkPicker } from '#foundation/ui/link-picker.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, userPillars } from '#plan/goals/pillars.ts';
import { uniqueIds } from '#plan/links/record-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The pillars of an item, and the function that changes them. */
export interface PillarChipsOptions {
  /** The item's own pillars. */
  ids: readonly string[];
  /** The pillars that the item inherits from its list if it has none of its own, and a text that says so. */
  inherited?: { ids: readonly string[]; from: string } | undefined;
  /** If given, the names are buttons that open the pillar. */
  open?: ((pillarId: string) => void) | undefined;
  /** Called with the item's own pillars after a change. */
  onChange: (ids: string[]) => void;
  /** Returns the item's own pillars at the time of a change, in case they have changed since this was drawn. */
  idsNow?: (() => readonly string[]) | undefined;
}

/** The chips of the current pillars, the choices for adding more, and the function that adds one. */
export interface PillarChips {
  chips: HTMLElement[];
  options: { key: string; label: string }[];
  add: (pillarId: string) => void;
}

const optionPrefix = 'pillar:';

/** Builds the chips for the pillars of an item. */
export function buildPillarChips(
  { data }: Pick<PlanStore, 'data'>,
  options: PillarChipsOptions,
): PillarChips {
  const { ids, inherited, open, onChange, idsNow = () => ids } = options;
  const existing = (some: readonly string[] = []) =>
    some.map((id) => pillarById(data, id)).filter((pillar) => pillar !== undefined);
  const own = existing(ids);

  const chip = ({ id, name, hue }: Pillar, unlink?: () => void) => {
    const element = linkChip({ label: name, kind: 'Pillar', open: open && (() => open(id)) }, unlink);
    const style = { '--dot': pillarColor(data, { hue }) };
    element.prepend(buildElement('span', { class: 'pillar-chip-dot', style }));
    return element;
  };
  const ownChips = own.map((pillar) =>
    chip(pillar, () => onChange(idsNow().filter((id) => id !== pillar.id))),
  );
  const inheritedChips = existing(inherited?.ids).map((pillar) => {
    const element = chip(pillar);
    element.classList.add('is-inherited');
    element.title = inherited?.from ?? '';
    return element;
  });
  return {
    chips: own.length ? ownChips : inheritedChips,
    options: userPillars(data)
      .filter(({ id }) => !ids.includes(id))
      .map(({ id, name }) => ({ key: optionPrefix + id, label: name })),
    add(pillarId) {
      const now = existing(idsNow()).map(({ id }) => id);
      const before = now.length ? now : existing(inherited?.ids).map(({ id }) => id);
      onChange(uniqueIds([...before, pillarId]));
    },
  };
}

/** Shows the only pillar of an item, which can be replaced but not removed. */
export function buildPillarLinker(
  store: Pick<PlanStore, 'data'>,
  pillarId: string | null | undefined,
  onPick: (pillarId: string) => void,
  title = 'Link to a pillar',
): HTMLElement {
  const ids = pillarId ? [pillarId] : [];
  const { chips, options } = buildPillarChips(store, { ids, onChange: () => {} });
  for (const chip of chips) chip.querySelector('.pillar-chip-x')?.remove();
  const offered = options.map(({ key, label }) => ({ id: key.slice(optionPrefix.length), label }));
  const choose = () => {
    const close = openLinkPicker(title, offered, (id) => {
      close();
      onPick(id);
    });
  };
  const none = chips.length + offered.length === 0 && makeSpan('link-none', 'None');
  return makeDiv('link-chips', chips, offered.length > 0 && addLinkButton(title, choose), none);
}
