/*
 * Exports the plan with its photos to a zip archive, and restores a plan from a chosen file after
 * a confirmation. Reading a file only fills `card.chosen`; the plan in the store is replaced once
 * the person confirms that choice. Longer work goes through `run`, which admits one task at a time
 * and writes progress, result or error into the shared `card` state. The message, the question and
 * the disabled buttons are all drawn from that state.
 */
import './data-card.css';
import { loadImageBlob, restoreImages } from '#cloud/image-store.ts';
import { reactive } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { downloadFile, downloadJson } from '#foundation/ui/download.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { pickFiles } from '#foundation/ui/pick-files.ts';
import { ArchiveTooLargeError } from '#foundation/zip.ts';
import {
  type BackupSummary,
  backupFileName,
  backupSummary,
  backupSummaryText,
  makeBackup,
  parseBackup,
} from '#plan/backup/backup.ts';
import { buildExport, exportFileName, photosOf, readBackupFile } from '#plan/backup/export.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { explainedRow, looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A backup that the person has chosen, but not restored yet. */
interface ChosenBackup {
  /**
   * Already checked and upgraded, so that restoring can hand it to the store as it is.
   */
  readonly plan: PlanDocument;
  readonly summary: BackupSummary;
  /**
   * Held in memory until the person confirms. Cancelling drops them without storing anything.
   */
  readonly photos: ReadonlyMap<string, Blob>;
}

const restorable = '.json,application/json,.zip,application/zip';

interface Status {
  readonly text: string;
  readonly isWarning: boolean;
}

/**
 * The empty text also means that no message line is drawn, because the card tests `status.text`.
 */
const nothingSaid: Status = { text: '', isWarning: false };

const card = reactive({
  /** The message about the last action on this card. */
  status: nothingSaid,
  chosen: undefined as ChosenBackup | undefined,
  isBusy: false,
});

// The state belongs to the module and outlives the page, so an unanswered question has to be
// dropped here. The message of a running task is kept, so that its progress is still shown when
// the person comes back.
onLeavePage(() => {
  if (!card.isBusy) card.status = nothingSaid;
  card.chosen = undefined;
});

/** Runs a longer task and shows its progress and result. `failure` returns the message for an error. */
async function run(
  doing: string,
  work: () => Promise<string>,
  failure: (error: unknown) => string,
): Promise<void> {
  // A call during another task is dropped, not queued.
  if (card.isBusy) return;
  card.isBusy = true;
  card.status = { text: doing, isWarning: false };
  try {
    card.status = { text: await work(), isWarning: false };
  } catch (error) {
    card.status = { text: failure(error), isWarning: true };
  }
  // Reached after success and failure alike, because the catch block turns the error into a
  // message. `failure` must not throw, or the card would stay busy.
  card.isBusy = false;
}

/**
 * Photos that can't be loaded don't stop the export. They are counted, and with 2 missing the
 * message ends in "2 photos couldn’t be read and aren’t in it."
 */
async function download({ data }: PlanStore): Promise<string> {
  const { archive, missing } = await buildExport(data, collectImageIdsInUse(data), loadImageBlob);
  const name = downloadFile(new Blob([archive], { type: 'application/zip' }), exportFileName());
  const lost = missing > 0 ? ` ${plural(missing, 'photo')} couldn’t be read and aren’t in it.` : '';
  return `Saved ${name} to your downloads.${lost}`;
}

/** An error whose message is shown to the person, because a file can't be used. */
class Refusal extends Error {}

async function read(file: File): Promise<string> {
  // The error for a too large archive becomes a `Refusal`, so that its own message reaches the
  // person. Other errors pass through unchanged and end in the general text that `choose`
  // supplies.
  const found = await readBackupFile(file).catch((error) => {
    throw error instanceof ArchiveTooLargeError ? new Refusal(error.message) : error;
  });
  if (!found) throw new Refusal('There is no Orvane backup in that archive.');
  const check = parseBackup(found.text);
  if (!check.ok) throw new Refusal(check.error);
  // Upgraded only after the check has passed. The photos are then looked up for the upgraded plan,
  // which is the one that will be restored.
  const plan = upgradePlan(check.data);
  // This brings up the confirmation. The store is still unchanged at this point.
  card.chosen = { plan, summary: check.summary, photos: photosOf(plan, found) };
  // The question is below the rows, and may be outside a small window.
  requestAnimationFrame(() =>
    document.querySelector('.restore-confirm')?.scrollIntoView({ block: 'center' }),
  );
  // The question itself is the result, so the empty text just clears "Reading…".
  return '';
}

async function restore(store: PlanStore, { plan, photos }: ChosenBackup): Promise<string> {
  // The pictures come first: if this throws, neither the copy nor the replacement has happened,
  // and the current plan stays. Pictures that couldn't be stored are counted and mentioned in the
  // message.
  const lost = await restoreImages(photos);
  // Puts the suffix before the extension, so "name.json" would become "name-before-restore.json".
  const copy = backupFileName().replace('.json', '-before-restore.json');
  // Saving the copy and replacing the plan must happen together, after all pictures are restored. Otherwise, later
  // changes would be missing in the copy.
  downloadJson(makeBackup(store.data), copy);
  store.restorePlan(plan);
  const without = lost > 0 ? ` ${plural(lost, 'photo')} couldn’t be saved on this device.` : '';
  return `Restored. Your previous data was saved as ${copy}.${without}`;
}

function confirmation(store: PlanStore, backup: ChosenBackup): HTMLElement {
  const close = () => {
    card.chosen = undefined;
  };
  const replace = () => {
    // Takes the question away before the work starts, so it can't be confirmed twice. `backup` is
    // still held by this closure, so clearing `card.chosen` doesn't lose it.
    close();
    void run(
      'Restoring…',
      () => restore(store, backup),
      () => 'That file could not be restored.',
    );
  };
  return buildElement(
    'div',
    { class: 'restore-confirm gs-loose', role: 'group', 'aria-label': 'Restore from a file' },
    buildElement('p', null, `That file holds ${backupSummaryText(backup.summary)}.`),
    buildElement('p', null, `Orvane currently holds ${backupSummaryText(backupSummary(store.data))}.`),
    buildElement(
      'p',
      { class: 'gs-blurb' },
      'This replaces everything. A copy of what is here is downloaded first.',
    ),
    makeDiv(
      'restore-ways',
      makeButton('mini-btn is-danger', replace, 'Replace everything'),
      makeButton('mini-btn', close, 'Cancel'),
    ),
  );
}

/** The card that exports all data to a file, and restores it from one. */
export function renderDataCard(store: PlanStore): HTMLElement {
  return part('data', () => drawDataCard(store));
}

function drawDataCard(store: PlanStore): HTMLElement {
  const save = () =>
    run(
      'Preparing…',
      () => download(store),
      () => 'The export couldn’t be made. Try again.',
    );
  const choose = () =>
    pickFiles(restorable, false, ([file]) => {
      // Without a file, an earlier choice and its question stay as they are.
      if (!file) return;
      // The earlier question goes before the new file is read. Otherwise, a file that is refused
      // would leave the previous one open for confirmation, next to an error about another file.
      card.chosen = undefined;
      void run(
        'Reading…',
        () => read(file),
        (error) => (error instanceof Refusal ? error.message : 'That file could not be read.'),
      );
    });
  const { status, chosen, isBusy } = card;
  // Both buttons are disabled during a task. The check in `run` alone would come too late for a
  // file, because `choose` clears the earlier choice before it calls `run`.
  const button = (label: string, press: () => void) => {
    const element = makeButton('mini-btn', press, label);
    element.disabled = isBusy;
    return element;
  };
  return settingsCard(
    explainedRow(
      'Download everything',
      `${backupSummaryText(backupSummary(store.data))}. Your calendar, lists and photos are in the file, too.`,
      button('Download', save),
    ),
    explainedRow(
      'Restore from a file',
      'The .zip file from here, or the .json file in it. Photos come back only with the .zip.',
      button('Choose a file…', choose),
    ),
    status.text &&
      looseOnCard(
        buildElement(
          'p',
          { class: status.isWarning ? 'data-status is-warn' : 'data-status', role: 'status' },
          status.text,
        ),
      ),
    chosen && confirmation(store, chosen),
  );
}

/** The group that exports and restores all data. */
export const exportGroup: SettingsGroup = {
  id: 'export',
  section: 'general',
  label: 'Export',
  summary: () => 'Download everything',
  body: ({ store }) => renderDataCard(store),
};
