import './chat-page.css';
import './whose-chat.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { answer } from '#foundation/reads.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { assistantName } from '#shell/assistant-offered.ts';
import { registerLayer } from '#shell/layers.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderComposer, showDraft } from './composer.ts';
import { applyFollowupDraft } from './followup-draft.ts';
import { beginWhere, followPlan, renderThread } from './thread.ts';
import { typeOnIn } from './type-on.ts';

interface ShownPage {
  readonly store: PlanStore;
  readonly thread: HTMLElement;
  readonly unsubscribe: () => void;
}

let shown: ShownPage | undefined;

/** The whole conversation, with the place to go on with it. */
export function renderChatPage(store: PlanStore): HTMLElement {
  applyFollowupDraft(store);
  const isOpening = !shown?.thread.isConnected;
  shown?.unsubscribe();
  const thread = buildElement('div', { class: 'coach-thread chat-thread', role: 'log', tabIndex: 0 });
  thread.ariaLabel = 'Conversation';
  if (shown) beginWhere(thread, shown.thread);
  const draw = () => renderThread(thread, store);
  shown = { store, thread, unsubscribe: assistantChat.subscribe(draw) };
  const page = makeDiv(
    'view chat-page',
    // On a phone the bar above says it.
    buildElement(
      'h1',
      { class: `page-title ${isPhoneWidth() ? 'is-dup-title' : ''}` },
      answer(() => assistantName(store.data)),
    ),
    thread,
    renderComposer(),
  );
  typeOnIn(page);
  draw();
  if (isOpening || !assistantChat.loaded) void assistantChat.refresh();
  return page;
}

registerLayer(() => {
  if (!shown) return;
  if (shown.thread.isConnected) {
    followPlan(shown.thread);
    // Somebody else may have signed in.
    if (!assistantChat.loaded && assistantChat.state === 'idle') void assistantChat.refresh();
    return;
  }
  shown.unsubscribe();
  shown = undefined;
});

// A reminder may lead here while the conversation is open.
addEventListener('hashchange', () => {
  if (!shown?.thread.isConnected) return;
  applyFollowupDraft(shown.store);
  showDraft();
});

// A notification of what the Assistant has said by itself may bring the page back to the front.
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState === 'visible' && shown?.thread.isConnected) void assistantChat.refresh();
});

registerPages({ chat: ({ store }) => renderChatPage(store) });
