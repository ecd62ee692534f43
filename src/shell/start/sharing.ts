import { getShareEngine, setShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import type { SyncEngine } from '#cloud/sync-engine.ts';
import { AccountNotices } from '#device/account-notices.ts';
import { setServerNotices } from '#device/notices.ts';
import { showShareInvitations } from '#device/share-invitations.ts';
import { toastLifetime } from '#foundation/ui/timings.ts';
import { afterToasts, showPlainToast } from '#foundation/ui/toasts.ts';
import { setPersonNameResolver } from '#plan/changes/history.ts';
import { noteDoneOnShare } from '#shell/undo.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { offerDeletedTasks } from './deleted-by-others.ts';
import {
  endOffersInPlace,
  offerLostWords,
  offerRefusedWords,
  showRefusedWords,
  takeBackOffer,
} from './unsaved-text.ts';

/** Shows a message once the person looks at the page. It may tell of something that happened while they were away. */
function inSight(show: () => void): void {
  if (document.hidden) document.addEventListener('visibilitychange', () => inSight(show), { once: true });
  else afterToasts(show);
}

/**
 * Creates the engine for sharing, if the build has accounts. Screens then show what the device already knows about
 * shares.
 */
export async function openSharing(store: PlanStore, sync: SyncEngine): Promise<ShareEngine | undefined> {
  if (!sync.configured) return undefined;
  const [engines, { watchMentions }] = await Promise.all([
    import('#cloud/sharing/share-engine.ts'),
    import('#device/mentions.ts'),
  ]);
  const engine = await engines.ShareEngine.open(store, sync);
  const known = getShareEngine();
  if (known) return known;
  engine.onActing = noteDoneOnShare;
  engine.onRefused = offerRefusedWords;
  engine.onWritten = takeBackOffer;
  engine.returnWords = offerLostWords;
  engine.onRead = endOffersInPlace;
  engine.say = (text) => inSight(() => showPlainToast(text, toastLifetime));
  engine.tellDeleted = (who, ids) => inSight(() => offerDeletedTasks(store, who, ids));
  const notices = new AccountNotices(sync, store);
  setServerNotices(notices);
  engine.readNotices = () => notices.refresh();
  afterToasts(showRefusedWords);
  // Looks for mentions in comments by others. They arrive with the sync, without any notice of their own.
  engine.onChange(watchMentions(store, sync));
  setPersonNameResolver((id) => engine.personName(id) ?? undefined);
  setShareEngine(engine);
  showShareInvitations(engine);
  return engine;
}
