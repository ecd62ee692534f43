/*
 * Builds the switches for notices in the bell and for emails. The bell's switches are settings of
 * the plan and are saved with `changeSettings`. The email switches read from and write to the
 * share engine instead, so they are left out while there is none. Saving an email preference can
 * fail later, and the failure is then shown as a toast.
 */
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import type { Child } from '#foundation/ui/element.ts';
import { switchRow } from '#foundation/ui/setting-rows.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';

const failureMs = 5_000;

/** The switch for a kind of notice in the bell. It is on by default. */
function noticeRow(
  context: SettingsContext,
  key: 'noticeSyncProblems' | 'noticeShared' | 'noticeAssigned',
  label: string,
): HTMLElement {
  // Only a stored false turns the notice off. A missing setting gives true, and the first flip
  // then stores false.
  const on = context.store.data.settings[key] !== false;
  return switchRow({ label, on, flip: () => changeSettings(context, { [key]: !on }) });
}

/** The switches for emails to the account. */
function emailRows(): Child {
  const engine = getShareEngine();
  if (!engine) return undefined;
  // The click handler doesn't wait for the change, so a rejection has to be caught here. Otherwise
  // it would go unhandled and the person would hear nothing of it.
  const set = (change: Promise<void>) => {
    change.catch((failure) => showLightToast(wordFailure(failure, [outOfReach]), failureMs));
  };
  const prefs = engine.emailPrefs();
  const sharingRow = (key: keyof typeof prefs, label: string) =>
    switchRow({ label, on: prefs[key], flip: () => set(engine.setEmailPref(key, !prefs[key])) });

  // Null leaves the row out, while false draws it switched off. That is why the list below
  // compares with null instead of testing for a truthy value.
  const wantsNews = engine.productEmails();
  const news = 'Email me product updates';
  return [
    sharingRow('email_shared', 'Email me when something is shared with me'),
    sharingRow('email_assigned', 'Email me when a task is assigned to me'),
    wantsNews !== null &&
      explainedRow(
        news,
        'New features and changes, now and then.',
        buildSwitchSelect({
          label: news,
          on: wantsNews,
          // `wantsNews` is the value from the time of drawing, so the flip sends the opposite of
          // what the person sees.
          flip: () => set(engine.setProductEmails(!wantsNews)),
        }),
      ),
  ];
}

/** The settings for notices in the bell and by email. */
export const bellGroup: SettingsGroup = {
  id: 'bell',
  section: 'notifications',
  label: 'Sharing and sync',
  // The summary speaks of sync problems because that row is in the body even if sharing isn't
  // available.
  summary: ({ store }) =>
    store.data.settings.noticeSyncProblems === false ? 'Sync problems hidden' : 'Sync problems shown',
  body: (context) =>
    settingsCard(
      noticeRow(context, 'noticeSyncProblems', 'Show sync problems'),
      isSharingAvailable() && [
        noticeRow(context, 'noticeShared', 'Something is shared with me'),
        noticeRow(context, 'noticeAssigned', 'A task is assigned to me'),
        emailRows(),
      ],
    ),
};
