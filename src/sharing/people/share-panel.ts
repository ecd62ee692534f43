import './share-panel.css';
import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { type Child, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { keepFocus } from '#foundation/ui/focus.ts';
import { configNote, configSectionHead } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { whileShown } from '#foundation/ui/while-shown.ts';
import { roleLabels } from '#plan/sharing/rights.ts';
import type { Share, SharedKind } from '#plan/sync/share-state.ts';
import { type InviteTarget, inviteForm, openInviteDraft } from './invite-form.ts';
import { fixedRow, formerMemberRow, memberRow } from './member-rows.ts';
import { shareAssigneeSection } from './share-assignees.ts';

/** Something of the person's own that can be shared. */
export interface ShareableItem {
  kind: SharedKind;
  id: string;
  name: string;
}

const passPauseMs = 5_000;
let lastPassAt = Number.NEGATIVE_INFINITY;

/** Asks the account how things stand, unless a panel has just done so. */
function askForNews(engine: ShareEngine): void {
  if (Date.now() - lastPassAt <= passPauseMs) return;
  lastPassAt = Date.now();
  void engine.run();
}

/** A panel that is drawn again whenever something about its share has changed, for as long as it is on the page. */
function livePanel(
  engine: ShareEngine,
  findShare: () => Share | undefined,
  draw: (share: Share | undefined, redraw: () => void) => Child,
): HTMLElement {
  const panel = makeDiv('share-panel');
  const read = () => {
    const share = findShare();
    const people = share && [engine.membersOf(share.id), engine.formerOf(share.id)];
    return JSON.stringify([engine.tablesMissing, share, people]);
  };
  let shown = '';
  const drawNow = () => setChildren(panel, draw(findShare(), redraw));
  const redraw = () => {
    shown = read();
    keepFocus(panel, drawNow);
  };
  redraw();
  const stop = engine.onChange(() => {
    if (!panel.isConnected) stop();
    else if (read() !== shown) redraw();
  });
  askForNews(engine);
  return panel;
}

/** Who has a part in a share, and the way to invite more. The first rows are of those who can't be changed. */
function peopleSection(target: InviteTarget, first: readonly HTMLElement[], redraw: () => void): Child {
  const { engine, share, noun } = target;
  const members = share ? engine.membersOf(share.id) : [];
  const former = share ? engine.formerOf(share.id) : [];
  const isAlone = members.length + former.length === 0;
  return [
    configSectionHead('Add people'),
    inviteForm(target, redraw),
    configSectionHead(members.length > 0 ? `People · ${members.length}` : 'People'),
    isAlone && target.makeShare
      ? configNote('Not shared yet')
      : makeDiv(
          'share-people',
          first,
          members.map((member) => memberRow(engine, member, redraw)),
          former.map((member) => formerMemberRow(engine, member, noun, redraw)),
        ),
  ];
}

function notifyRow(
  engine: ShareEngine,
  { id, notify_completed: on }: Share,
  redraw: () => void,
): HTMLElement {
  const label = 'Tell me when someone marks a task done';
  const flip = () => void engine.setNotifyCompleted(id, !on).catch(redraw);
  return settingsRow(label, buildSwitchSelect({ label, on, flip }));
}

function stopButton(engine: ShareEngine, { id }: Share, noun: string, redraw: () => void): HTMLElement {
  return confirmButton({
    label: 'Stop sharing',
    confirm: 'Yes, stop sharing',
    title: `Everyone you invited loses this ${noun}. The ${noun} itself stays as it is.`,
    key: `unshare:${id}`,
    onConfirm: () => void engine.unshare(id).catch(redraw),
  });
}

/** What the sentences of a panel call a thing; goals and projects are lists of their own kind. */
function shareNoun(kind: SharedKind): string {
  return kind === 'notebook' || kind === 'view' ? kind : 'list';
}

/** Shares something of the person's own, and manages the people on it. */
export function sharePanel(engine: ShareEngine, { kind, id, name }: ShareableItem): HTMLElement {
  openInviteDraft(`${kind}:${id}`);
  const noun = shareNoun(kind);
  return livePanel(
    engine,
    () => engine.shareOf(kind, id),
    (share, redraw) => {
      const makeShare = () => engine.shareBoard(kind, id, name);
      const people = peopleSection(
        { engine, share, noun, makeShare },
        [fixedRow('You', roleLabels.owner)],
        redraw,
      );
      if (!share) return people;
      return [
        people,
        kind === 'list' && engine.membersOf(share.id).length > 0 && shareAssigneeSection(engine, share.id),
        kind !== 'notebook' && [configSectionHead('Notify'), notifyRow(engine, share, redraw)],
        makeDiv('share-foot', stopButton(engine, share, noun, redraw)),
      ];
    },
  );
}

/** Manages the people on something of somebody else, for a co-owner. */
export function sharePeoplePanel(engine: ShareEngine, shareId: string, noun: string): HTMLElement {
  openInviteDraft(`share:${shareId}`);
  return livePanel(
    engine,
    () => engine.share(shareId),
    (share, redraw) =>
      peopleSection(
        { engine, share, noun },
        [
          fixedRow(share?.owner_email || roleLabels.owner, roleLabels.owner),
          fixedRow('You', roleLabels.coowner),
        ],
        redraw,
      ),
  );
}

const lookEveryMs = 1_000;

/** How something is shared, for its settings; says what is missing while sharing does not work. */
export function shareSettingsPane(item: ShareableItem): HTMLElement {
  const engine = getShareEngine();
  if (engine && isSharingAvailable()) return sharePanel(engine, item);
  const notice = configNote(
    engine
      ? 'Sharing is not reachable right now. It comes back once sync reaches your account.'
      : 'Sharing needs you signed in to your account.',
  );
  whileShown(notice, lookEveryMs, () => {
    isSharingAvailable();
  });
  return notice;
}
