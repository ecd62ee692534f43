import './share-panel.css';
import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { computed, SignalMap } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { part, standingDiv } from '#foundation/ui/parts.ts';
import { configNote, configSectionHead } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { roleLabels } from '#plan/sharing/rights.ts';
import type { Share, SharedKind } from '#plan/sharing/share-state.ts';
import { type InviteTarget, inviteForm } from './invite-form.ts';
import { fixedRow, formerMemberRow, memberRow } from './member-rows.ts';
import { noteRefusals, sayRefused } from './refusals.ts';
import { shareAssigneeSection } from './share-assignees.ts';

/** An item of the person's own plan that can be shared. */
export interface ShareableItem {
  kind: SharedKind;
  id: string;
  name: string;
}

const passPauseMs = 5_000;
let lastPassAt = Number.NEGATIVE_INFINITY;

/** Syncs the shares, unless another panel has just done so. */
function askForNews(engine: ShareEngine): void {
  if (Date.now() - lastPassAt <= passPauseMs) return;
  lastPassAt = Date.now();
  void engine.run();
}

/** Options of a panel: how to find its share, and which people are listed first. */
interface PanelOptions extends InviteTarget {
  /** The rows of the owner and of the person, which can't be changed. */
  first: (share: Share | undefined) => readonly HTMLElement[];
}

/** The list of all people on a share. */
function peoplePart({ engine, findShare, makeShare, noun, first }: PanelOptions): HTMLElement {
  const { share, members, former } = computed(() => {
    const share = findShare();
    return {
      share,
      members: share ? engine.membersOf(share.id) : [],
      former: share ? engine.formerOf(share.id) : [],
    };
  });
  noteRefusals();
  const isAlone = members.length + former.length === 0;
  return makeDiv(
    'share-part',
    configSectionHead(members.length > 0 ? `People · ${members.length}` : 'People'),
    isAlone && makeShare
      ? configNote('Not shared yet')
      : makeDiv(
          'share-people',
          first(share),
          members.map((member) => memberRow(engine, member)),
          former.map((member) => formerMemberRow(engine, member, noun)),
        ),
  );
}

function missingPart(engine: ShareEngine): HTMLElement {
  const words = 'Sharing isn’t set up on this server yet (run sharing.sql).';
  return buildElement('p', { class: 'share-problem', role: 'alert' }, engine.tablesMissing && words);
}

/**
 * The people on a share, and the form that invites more. Each part is redrawn by itself, so that typing an address
 * isn't interrupted when the people change.
 */
function peoplePanel(options: PanelOptions, ...more: HTMLElement[]): HTMLElement {
  const { engine } = options;
  const invite = makeDiv('share-part', configSectionHead('Add people'), inviteForm(options));
  const missing = part('sharing is missing', () => missingPart(engine));
  const people = part('people of a share', () => peoplePart(options));
  return standingDiv('share-panel', [invite, missing, people, ...more], () => askForNews(engine));
}

function notifyRow(engine: ShareEngine, { id, notify_completed: on }: Share): HTMLElement {
  const label = 'Tell me when someone marks a task done';
  const flip = () => void engine.setNotifyCompleted(id, !on).catch(sayRefused);
  return settingsRow(label, buildSwitchSelect({ label, on, flip }));
}

/** The ids of shares that are about to end. Until then, what others have written last is taken in. */
const ending = new SignalMap<string, true>();

function stopButton(engine: ShareEngine, { id }: Share, noun: string): HTMLElement {
  if (ending.has(id)) return configNote('Stopping…');
  const stop = () => {
    ending.set(id, true);
    void engine
      .unshare(id)
      .catch(sayRefused)
      .finally(() => ending.delete(id));
  };
  return confirmButton({
    label: 'Stop sharing',
    confirm: 'Yes, stop sharing',
    title: `Everyone you invited loses this ${noun}. The ${noun} itself stays as it is.`,
    key: `unshare:${id}`,
    onConfirm: stop,
  });
}

/** The word for a shared item in messages. Goals and projects are called lists too. */
function shareNoun(kind: SharedKind): string {
  return kind === 'notebook' || kind === 'view' ? kind : 'list';
}

/** The panel that shares one of the person's own items and manages its members. */
export function sharePanel(engine: ShareEngine, { kind, id, name }: ShareableItem): HTMLElement {
  const noun = shareNoun(kind);
  const findShare = () => engine.shareOf(kind, id);
  const ownerPart = () => {
    const share = findShare();
    noteRefusals();
    if (!share) return makeDiv('share-part');
    return makeDiv(
      'share-part',
      kind === 'list' && engine.membersOf(share.id).length > 0 && shareAssigneeSection(engine, share.id),
      kind !== 'notebook' && [configSectionHead('Notify'), notifyRow(engine, share)],
      makeDiv('share-foot', stopButton(engine, share, noun)),
    );
  };
  return peoplePanel(
    {
      key: `${kind}:${id}`,
      engine,
      findShare,
      noun,
      makeShare: () => engine.shareBoard(kind, id, name),
      first: () => [fixedRow('You', roleLabels.owner)],
    },
    part('for the owner of a share', ownerPart),
  );
}

/** The panel with which a co-owner manages the members of somebody else's item. */
export function sharePeoplePanel(engine: ShareEngine, shareId: string, noun: string): HTMLElement {
  return peoplePanel({
    key: `share:${shareId}`,
    engine,
    findShare: () => engine.share(shareId),
    noun,
    first: (share) => [
      fixedRow(share?.owner_email || roleLabels.owner, roleLabels.owner),
      fixedRow('You', roleLabels.coowner),
    ],
  });
}

/** The sharing settings of an item, or a message that says why sharing isn't available. */
export function shareSettingsPane(item: ShareableItem): HTMLElement {
  const engine = getShareEngine();
  if (engine && computed(isSharingAvailable)) return sharePanel(engine, item);
  return configNote(
    engine
      ? 'Sharing is not reachable right now. It comes back once sync reaches your account.'
      : 'Sharing needs you signed in to your account.',
  );
}
