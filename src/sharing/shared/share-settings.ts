import './share-settings.css';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { computed } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { followedDiv, part } from '#foundation/ui/parts.ts';
import { configSectionHead, selectRow } from '#foundation/ui/setting-rows.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import type { ShareArea } from '#plan/navigation/shared-areas.ts';
import { roleLabels } from '#plan/sharing/rights.ts';
import type { ShareMember } from '#plan/sharing/share-state.ts';
import { memberRightChips } from '#sharing/people/member-rows.ts';
import { shareAssigneeSection } from '#sharing/people/share-assignees.ts';
import { sharePeoplePanel } from '#sharing/people/share-panel.ts';
import type { SharedPageHooks } from './page-hooks.ts';

/** Options for the settings of an item that somebody else shares. */
export interface ShareSheetOptions {
  noun: 'list' | 'view' | 'notebook';
  /** The part of the sidebar that can list the item. */
  place?: ShareArea;
  places: SharedPageHooks;
  /** Copies the item to the person's own plan. */
  copy?: (() => void) | undefined;
  /** Called after the person has left the share. */
  left: () => void;
}

/** Leaves a share. */
export async function leaveShare(engine: ShareEngine, shareId: string, left: () => void): Promise<void> {
  try {
    await engine.leave(shareId);
    left();
  } catch (failure) {
    showPlainToast(wordFailure(failure, [outOfReach]));
  }
}

function rightsRow(engine: ShareEngine, shareId: string, { role }: ShareMember): HTMLElement {
  if (role === 'coowner') return settingsRow('You can', 'Everything but delete it');
  const rights = memberRightChips.map(([right, word]) =>
    engine.can(shareId, right)
      ? buildElement('li', null, buildIcon(iconPaths.check, 12), word)
      : buildElement('li', { class: 'is-off' }, buildElement('s', null, word)),
  );
  return settingsRow('You can', buildElement('ul', { class: 'shared-rights' }, rights));
}

function displayRows(shareId: string, { noun, place, places }: ShareSheetOptions): Child {
  const appears = place === 'views' ? 'Appear in Views' : 'Appear in Lists';
  const isShown = place !== undefined && places.on(shareId, place);
  return [
    place &&
      settingsRow(
        appears,
        buildSwitchSelect({
          label: appears,
          on: isShown,
          flip: () => places.set(shareId, place, !isShown),
        }),
      ),
    noun === 'list' && [
      selectRow(
        'In my Today and All tasks',
        places.tasks(shareId),
        [
          { id: 'all', label: 'All its tasks' },
          { id: 'mine', label: 'Only mine' },
        ],
        (whose) => places.setTasks(shareId, whose),
      ),
      selectRow(
        'Column width',
        places.width(shareId),
        [
          { id: 'fit', label: 'Fit to the screen' },
          { id: 'scroll', label: 'Fixed width, scroll sideways' },
        ],
        (width) => places.setWidth(shareId, width),
      ),
    ],
  ];
}

/** Opens the settings of an item that somebody else shares. */
export function openSharedSettings(engine: ShareEngine, shareId: string, options: ShareSheetOptions): void {
  if (!engine.share(shareId)) return;
  const { noun, copy, left } = options;
  const leaveButton = () =>
    confirmButton({
      label: `Leave this ${noun}`,
      confirm: 'Yes, leave',
      title: `Removes this ${noun} from your Shared. The owner can invite you again.`,
      key: `leave:${shareId}`,
      onConfirm() {
        close();
        void leaveShare(engine, shareId, left);
      },
    });
  const copyButton = (run: () => void) =>
    makeButton(
      'mini-btn',
      () => {
        close();
        run();
      },
      'Copy to my Orvane',
    );
  const ownRows = () => {
    const member = engine.myMembership(shareId);
    return makeDiv(
      'sw-rows',
      settingsRow('Shared by', engine.share(shareId)?.owner_email || 'someone'),
      member && [settingsRow('Your role', roleLabels[member.role]), rightsRow(engine, shareId, member)],
      displayRows(shareId, options),
      copy && settingsRow('Copy', copyButton(copy)),
    );
  };
  const body = followedDiv('shared-settings', () => {
    const member = computed(() => engine.myMembership(shareId));
    const isCoowner = member?.role === 'coowner' && member.status === 'active';
    const shown: (HTMLElement | false | undefined)[] = [
      configSectionHead('Sharing'),
      part('own', ownRows),
      isCoowner && sharePeoplePanel(engine, shareId, noun),
      isCoowner &&
        noun === 'list' &&
        part('assignees', () => makeDiv('share-part', shareAssigneeSection(engine, shareId))),
      member && makeDiv('key-sheet-foot', leaveButton()),
    ];
    return shown.filter((each) => each instanceof HTMLElement);
  });
  const close = openSheet({
    kind: 'shared-settings-back',
    head: buildElement('h2', null, `${engine.share(shareId)?.name || 'Shared'} Settings`),
    body,
  });
}

/** The parts that the head of every shared page has: the name of the owner, and the button for the settings. */
export function sharedHeaderPieces(
  engine: ShareEngine,
  shareId: string,
  options: ShareSheetOptions,
): [pill: HTMLElement, gear: HTMLElement] {
  const { owner_email: owner, name } = engine.share(shareId) ?? {};
  const gear = makeButton(
    'icon-btn',
    () => openSharedSettings(engine, shareId, options),
    buildIcon(iconPaths.gear, 16),
  );
  gear.title = gear.ariaLabel = `${name || 'Shared'} Settings`;
  return [makeSpan('shared-by', buildIcon(iconPaths.people, 12), `Shared by ${owner || 'someone'}`), gear];
}
