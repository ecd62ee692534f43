import './chat-page.css';
import './forget-on-sign-in.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { memo, standingDiv } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { assistantName } from '#shell/assistant-offered.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderComposer, showDraft } from './composer.ts';
import { applyFollowupDraft } from './followup-draft.ts';
import { keepThread } from './thread.ts';

/** The conversation on this page, as it was drawn last. */
let shown: { readonly store: PlanStore; readonly thread: HTMLElement } | undefined;

const composer = memo(
  () => 'composer',
  () => renderComposer(),
);

/** The page with the whole conversation and the field for messages. */
export function renderChatPage({ store }: Pick<PageContext, 'store'>): HTMLElement {
  applyFollowupDraft(store);
  const thread = standingDiv('coach-thread chat-thread', undefined, (made) => {
    Object.assign(made, { role: 'log', tabIndex: 0, ariaLabel: 'Conversation' });
    keepThread(made, store);
    shown = { store, thread: made };
    // The Assistant may have sent a message by itself.
    queueMicrotask(() => void assistantChat.refresh());
  });
  // On a phone, the bar at the top shows the title.
  const title = buildElement(
    'h1',
    { class: `page-title ${isPhoneWidth() ? 'is-dup-title' : ''}` },
    computed(() => assistantName(store.data)),
  );
  return standingDiv('view chat-page', [title, thread, composer()]);
}

// A reminder may link to this page while it is already open.
addEventListener('hashchange', () => {
  if (!shown?.thread.isConnected) return;
  applyFollowupDraft(shown.store);
  showDraft();
});

// The person may have pressed a notification about a new message.
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState === 'visible' && shown?.thread.isConnected) void assistantChat.refresh();
});
