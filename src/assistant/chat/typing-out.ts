import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';

const tickMs = 30;
const msPerCharacter = 18;
const shortestMs = 500;
const longestMs = 3_000;
/** If the reader is this close to the end of the conversation, it scrolls along with the typed text. */
const nearEndPx = 120;

/** An answer that is being typed out. This is only an effect for answers that have arrived as a whole. */
interface Typing {
  readonly id: string;
  readonly text: string;
  /** The elements that show the answer, because it may be visible in several places. */
  readonly bubbles: Set<HTMLElement>;
  readonly timer: ReturnType<typeof setInterval>;
}

/** The number of characters already shown of each answer, so that a redraw continues from there. */
const shown = new Map<string, number>();
let typing: Typing | undefined;

/** Whether an answer still has to be typed out, at least partly. */
export function isBeingTyped(id: string, text: string): boolean {
  if (assistantChat.fresh !== id || prefersReducedMotion()) return false;
  return (shown.get(id) ?? 0) < text.length;
}

function leaveOff({ id, text, timer, bubbles }: Typing): void {
  clearInterval(timer);
  shown.set(id, text.length);
  for (const bubble of bubbles) bubble.classList.remove('coach-writing');
  bubbles.clear();
  typing = undefined;
}

function typeOn(current: Typing, step: number): void {
  const { id, text, bubbles } = current;
  const length = Math.min(text.length, (shown.get(id) ?? 0) + step);
  shown.set(id, length);
  for (const bubble of bubbles) {
    if (!bubble.isConnected) {
      bubbles.delete(bubble);
      continue;
    }
    bubble.textContent = text.slice(0, length);
    const thread = bubble.parentElement;
    const below = thread ? thread.scrollHeight - thread.scrollTop - thread.clientHeight : 0;
    if (thread && below < nearEndPx) thread.scrollTop = thread.scrollHeight;
  }
  if (length < text.length) return;
  leaveOff(current);
  assistantChat.endTypingOut();
}

/** Types out an answer in an element, starting where it was left. */
export function typeOut(bubble: HTMLElement, id: string, text: string): void {
  if (typing && typing.id !== id) leaveOff(typing);
  bubble.textContent = text.slice(0, shown.get(id) ?? 0);
  bubble.classList.add('coach-writing');
  if (!typing) {
    const duration = Math.min(longestMs, Math.max(shortestMs, text.length * msPerCharacter));
    const step = Math.max(1, Math.ceil(text.length / (duration / tickMs)));
    const timer = setInterval(() => typing && typeOn(typing, step), tickMs);
    typing = { id, text, bubbles: new Set(), timer };
  }
  typing.bubbles.add(bubble);
}
