/*
 * Builds the settings that decide whether the Assistant's button and its kinds of suggestions
 * appear. Both are stored as what is hidden or refused, so a plan without these settings has its
 * switches on. A switch is drawn from the current settings and writes the opposite through
 * `changeSettings`. The group at the end is for people without the Assistant, and the two exported
 * builders also fill the panels of those who have it.
 */
import { todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { type Child, makeButton } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { configSectionHead, switchRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { coachKinds, isHabitKind } from '#plan/planning/coach-cards.ts';
import { isKindPossible } from '#planning/coach/current-cards.ts';
import { settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';
import { assistantOffered } from '#shell/assistant-offered.ts';

/** The setting that shows or hides the Assistant's button in the corner of the page. A phone has a tab instead. */
export function buttonSetting(context: SettingsContext): Child {
  if (isPhoneWidth()) return undefined;
  const on = !context.store.data.settings.coachButtonHidden;
  // The stored flag is the reverse of the switch. While the button is shown, `on` is true, and
  // saving it as `coachButtonHidden` hides the button.
  const flip = () => changeSettings(context, { coachButtonHidden: on });
  return [
    configSectionHead('Assistant button'),
    settingsCard(switchRow({ label: 'Show the Assistant button, bottom right', on, flip })),
  ];
}

function switchKind(context: SettingsContext, kind: string, on: boolean): void {
  // The refused kinds are read at the click and not at drawing, so a switch flipped in between
  // isn't undone. The set keeps a kind from being stored twice.
  const never = new Set(context.store.data.settings.coachNever);
  if (on) never.delete(kind);
  else never.add(kind);
  changeSettings(context, { coachNever: [...never] });
}

/** The row that brings back suggestions that were turned off or hidden. */
function hiddenOnes(context: SettingsContext): HTMLElement | undefined {
  const { coachNever = [], coachSnooze = {} } = context.store.data.settings;
  const habits = coachNever.filter(isHabitKind).length;
  // A suggestion that was put off until a day before today is due again and no longer counts.
  const putOff = Object.values(coachSnooze).filter((day) => day >= todayKey()).length;
  if (habits + putOff === 0) return undefined;
  const said = [
    habits > 0 && `${plural(habits, 'habit')} turned off`,
    putOff > 0 && `${putOff} put off until tomorrow`,
  ];
  // Only the refused habits are brought back. Other refused kinds stay in the list, while
  // everything that was put off is cleared.
  const showAgain = () =>
    changeSettings(context, {
      coachNever: coachNever.filter((kind) => !isHabitKind(kind)),
      coachSnooze: {},
    });
  // With no refused habit and one suggestion put off, `said` starts with false. The filter drops
  // it, so that the text has no stray separator.
  return settingsRow(said.filter(Boolean).join(' · '), makeButton('mini-btn', showAgain, 'Show them again'));
}

const offeredKinds = () => coachKinds.filter(({ kind }) => isKindPossible(kind));

/** The card that turns each kind of suggestion on or off. */
export function suggestionsCard(context: SettingsContext): HTMLElement {
  const { coachNever = [] } = context.store.data.settings;
  return settingsCard(
    offeredKinds().map(({ kind, label }) => {
      const on = !coachNever.includes(kind);
      return switchRow({ label, on, flip: () => switchKind(context, kind, !on) });
    }),
    hiddenOnes(context),
  );
}

/** The settings that remain if the Assistant isn't available to the person. */
export const assistantGroup: SettingsGroup = {
  id: 'coach',
  section: 'coach',
  label: 'Assistant',
  isOffered: (plan) => !assistantOffered(plan),
  body: (context) => [
    buttonSetting(context),
    configSectionHead('Suggestions Assistant makes'),
    suggestionsCard(context),
  ],
};
