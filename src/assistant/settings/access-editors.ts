import './assistant-settings.css';
import { buildSegments } from '#foundation/ui/choices.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import {
  type AccessLevel,
  type AssistantArea,
  accessLevels,
  areaAccessLevel,
  assistantAreas,
  generalAccessLevel,
} from '#plan/assistant/assistant-access.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderLinkChips, withoutRef } from './ref-chips.ts';

const generalChoices = [...accessLevels, { id: 'custom', label: 'Custom' }] as const;

const shortLabels: Readonly<Record<AccessLevel, string>> = {
  none: 'None',
  read: 'Read',
  create: 'Create',
  delete: 'Delete',
};

const areaAccessChoices = accessLevels.map(({ id, label }) => ({ id, label: shortLabels[id], title: label }));

/** The current level of each area. */
function levelsNow(coach: CoachPrefs | undefined): Record<string, AccessLevel> {
  return Object.fromEntries(assistantAreas.map(({ id }) => [id, areaAccessLevel(coach, id)]));
}

/** The settings for what the Assistant may do, in general or for each area. */
export function renderAccessLevels(store: PlanStore): HTMLElement[] {
  const { coach } = store.data.settings;
  const general = generalAccessLevel(coach);
  const isCustom = general === 'custom';
  const change = (changes: Pick<CoachPrefs, 'general' | 'kinds'>) => store.updateCoach(changes);
  const pickGeneral = (picked: AccessLevel | 'custom') => {
    // Areas without their own level keep the current one, so that choosing “Custom” doesn't allow anything new.
    if (picked === 'custom') change({ general: picked, kinds: { ...levelsNow(coach), ...coach?.kinds } });
    else change({ general: picked });
  };
  const customize = (own: Partial<Record<AssistantArea, AccessLevel>> = {}) =>
    change({ general: 'custom', kinds: { ...levelsNow(coach), ...own } });

  const label = 'General Assistant capabilities';
  const generalPick = buildSegments(label, generalChoices, general, pickGeneral);
  generalPick.classList.add('access-general');
  return [
    settingsRow(label, generalPick, { wide: true }),
    makeDiv(
      isCustom ? 'access-areas' : 'access-areas is-faded',
      !isCustom && makeButton('mini-btn', () => customize(), 'Switch to Custom'),
      assistantAreas.map((area) =>
        settingsRow(
          area.label,
          buildSegments(area.label, areaAccessChoices, areaAccessLevel(coach, area.id), (level) =>
            customize({ [area.id]: level }),
          ),
        ),
      ),
    ),
  ];
}

/** The settings for items that the Assistant and AI apps can't see. */
export function renderPrivateItems(store: PlanStore): HTMLElement[] {
  const refsNow = () => store.data.settings.coach?.privateRefs ?? [];
  const chips = renderLinkChips(store, {
    kinds: ['notebook', 'list', 'pillar', 'calendar'],
    refs: refsNow(),
    add: (ref) => store.updateCoach({ privateRefs: [...refsNow(), ref] }),
    remove: (ref) => store.updateCoach({ privateRefs: withoutRef(refsNow(), ref) }),
  });
  return [settingsRow('Private items · Assistant and AI apps', chips, { wide: true })];
}
