import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { addLinkButton, linkChip } from '#foundation/ui/link-chips.ts';
import { openLinkPicker } from '#foundation/ui/link-picker.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, userPillars } from '#plan/goals/pillars.ts';
import { uniqueIds } from '#plan/links/record-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The pillars of something, and who is told when they change. */
export interface PillarChipsOptions {
  /** Its own ones. */
  ids: readonly string[];
  /** The ones that it has from its list while it has none of its own, and how that is said. */
  inherited?: { ids: readonly string[]; from: string } | undefined;
  /** Makes the names buttons. */
  open?: ((pillarId: string) => void) | undefined;
  /** Given its own pillars after a change. */
  onChange: (ids: string[]) => void;
  /** Its own pillars at the moment of adding, when they may have changed since. */
  idsNow?: (() => readonly string[]) | undefined;
}

/** Chips for pillars, what could be added to them, and how. */
export interface PillarChips {
  chips: HTMLElement[];
  options: { key: string; label: string }[];
  add: (pillarId: string) => void;
}

const optionPrefix = 'pillar:';

/** Shows to which pillars something belongs, with the ways to change that. */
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
  const ownChips = own.map((pillar) => chip(pillar, () => onChange(ids.filter((id) => id !== pillar.id))));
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

/** Shows the one pillar of something and lets the person choose another. It can't be taken off. */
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
