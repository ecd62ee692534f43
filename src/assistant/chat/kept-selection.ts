/** A place in the text of a message: the index of the message, and the characters before the place. */
interface Place {
  readonly message: number;
  readonly words: string;
}

const messagesIn = (thread: HTMLElement) => [...thread.querySelectorAll('.coach-msg')];

function placeOf(thread: HTMLElement, node: Node | null, offset: number): Place | undefined {
  const message = messagesIn(thread).findIndex((bubble) => bubble.firstChild === node);
  return node instanceof Text && message >= 0 ? { message, words: node.data.slice(0, offset) } : undefined;
}

function nodeAt(thread: HTMLElement, { message, words }: Place): Text | undefined {
  const text = messagesIn(thread)[message]?.firstChild;
  return text instanceof Text && text.data.startsWith(words) ? text : undefined;
}

/**
 * Draws a conversation. What the person has selected in it stays selected, even in an answer that is still being
 * written, whose element is replaced again and again.
 */
export function keepingSelection(thread: HTMLElement, draw: () => void): void {
  const selection = getSelection();
  const { anchorNode = null, anchorOffset = 0, focusNode = null, focusOffset = 0 } = selection ?? {};
  const isIn = selection?.isCollapsed === false && thread.contains(anchorNode) && thread.contains(focusNode);
  const from = isIn ? placeOf(thread, anchorNode, anchorOffset) : undefined;
  const to = isIn ? placeOf(thread, focusNode, focusOffset) : undefined;
  draw();
  if (!from || !to || (thread.contains(anchorNode) && thread.contains(focusNode))) return;
  const [first, last] = [nodeAt(thread, from), nodeAt(thread, to)];
  if (first && last) selection?.setBaseAndExtent(first, from.words.length, last, to.words.length);
}
