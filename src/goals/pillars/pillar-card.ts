import './pillar-card.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { type GlyphPickerOptions, makeGlyphButton } from '#foundation/ui/glyph-picker.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { satisfactionColor, satisfactionLabel, satisfactionLabels } from '#plan/goals/pillar-words.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { movableRow } from '#shell/sidebar/movable-row.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The options of the icon and colour picker for a pillar. */
export function pillarLook(store: PlanStore, { id, glyph, hue }: Pillar): GlyphPickerOptions {
  return {
    value: glyph,
    hue,
    hueNone: null,
    onPick: (picked = '') => store.updatePillar(id, { glyph: picked }),
    onHue: (picked) => {
      if (picked !== null) store.updatePillar(id, { hue: picked });
    },
  };
}

/** The icon of a pillar, or a dot if it has none. */
export function pillarGlyph(store: PlanStore, pillar: Pillar, size: number): HTMLElement {
  return pillar.glyph
    ? renderGlyph(pillar.glyph, pillarColor(store.data, pillar), size)
    : buildElement('span', { class: 'glyph', 'aria-hidden': 'true' }, '•');
}

/** The icon of a pillar, as a button that changes it. */
export function pillarGlyphButton(store: PlanStore, pillar: Pillar, size: number): HTMLButtonElement {
  return makeGlyphButton('pillar-glyph', pillarGlyph(store, pillar, size), pillarLook(store, pillar));
}

/** Five marks, of which as many are lit as the pillar's rating. */
export function satisfactionScale({ satisfaction }: Pick<Pillar, 'satisfaction'>): HTMLElement {
  return buildElement(
    'span',
    {
      class: 'pillar-scale',
      style: { '--level': satisfactionColor(satisfaction) },
      // The rating is also shown as text beside the marks.
      'aria-hidden': 'true',
    },
    Object.entries(satisfactionLabels).map(([level, title]) =>
      buildElement('span', { class: Number(level) <= (satisfaction ?? 0) && 'is-lit', title }),
    ),
  );
}

/** A card with the name and rating of a pillar, which opens the pillar's page. */
export function renderPillarCard(
  store: PlanStore,
  pillar: Pillar,
  { go }: Pick<ShellHooks, 'go'>,
): HTMLElement {
  const { id, name, satisfaction } = pillar;
  const open = () => go('pillar', id);
  const card = buildElement(
    'article',
    {
      class: 'pillar-card',
      'aria-label': name,
      style: { '--pillar': pillarColor(store.data, pillar) },
      dataset: { pillar: id },
    },
    pillarGlyphButton(store, pillar, 20),
    makeDiv(
      'pillar-card-words',
      makeButton('pillar-card-name', open, name),
      makeSpan('pillar-card-rating', satisfactionLabel(satisfaction)),
    ),
    satisfactionScale(pillar),
  );
  wholeCardOpener(card, open);
  return movableRow(card, id, 'pillar');
}
