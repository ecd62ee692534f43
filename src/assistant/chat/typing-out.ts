import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';

const tickMs = 30;
const msPerCharacter = 18;
const shortestMs = 500;
const longestMs = 3_000;
/** Whoever reads the end of the conversation goes along with what is typed. */
const nearEndPx = 120;

/** An answer that came whole is typed out before the eyes of the person. */
interface Typing {
  readonly id: string;
  readonly text: string;
  /** Where it is typed: the same answer may be shown in several places. */
  readonly bubbles: Set<HTMLElement>;
  readonly timer: ReturnType<typeof setInterval>;
}

/** How many characters of an answer were shown, so that one that is drawn anew goes on where it was. */
const shown = new Map<string, number>();
let typing: Typing | undefined;

/** Whether an answer is not yet shown whole, because it is typed out. */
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

/** Has an answer typed out in a bubble, from where it was. */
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
