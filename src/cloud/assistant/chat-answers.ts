import { isPlainObject } from '#plan/changes/change-lists.ts';

// Answers of the Assistant's service are untrusted, so only parts of the expected form are used.

/** A message as the service stores it. */
export interface AssistantMessage {
  readonly id: string;
  /** "in" is from the person, "out" from the Assistant. */
  readonly direction: 'in' | 'out';
  /** A message from the Assistant can contain proposals between two markers. */
  readonly body: string;
  readonly created_at: string;
}

/** The kinds of records that the Assistant looks at. */
export const lookedKinds = ['notes', 'tasks', 'events', 'habits', 'goals'] as const;

/** How many records of each kind the Assistant has looked at for its answer. */
export type LookedAt = Readonly<Partial<Record<(typeof lookedKinds)[number], number>>>;

function readMessage(value: unknown): AssistantMessage | undefined {
  if (!isPlainObject(value)) return undefined;
  const { id, direction, body, created_at: createdAt } = value;
  if (typeof body !== 'string' || (direction !== 'in' && direction !== 'out')) return undefined;
  return {
    id: String(id ?? ''),
    direction,
    body,
    created_at: typeof createdAt === 'string' ? createdAt : '',
  };
}

function readLooked(value: unknown): LookedAt | undefined {
  if (!isPlainObject(value)) return undefined;
  const counts = lookedKinds.map((kind) => [kind, Math.trunc(Number(value[kind]))] as const);
  return Object.fromEntries(counts.filter(([, count]) => Number.isFinite(count) && count > 0));
}

/** A complete conversation from the service. */
export interface Conversation {
  readonly messages: readonly AssistantMessage[];
  readonly looked: LookedAt | undefined;
}

export function readConversation(answer: unknown): Conversation {
  const { messages, looked } = isPlainObject(answer) ? answer : {};
  return {
    messages: Array.isArray(messages) ? messages.flatMap((each) => readMessage(each) ?? []) : [],
    looked: readLooked(looked),
  };
}

/** A line of an answer that arrives in pieces. */
export type StreamRecord =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'end'; readonly conversation: Conversation }
  | { readonly kind: 'error' };

/** Parses such a line. Undefined if it isn't valid. */
export function readStreamRecord(line: string): StreamRecord | undefined {
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch {
    return undefined;
  }
  if (!isPlainObject(value)) return undefined;
  if (typeof value.t === 'string') return { kind: 'text', text: value.t };
  if (Array.isArray(value.messages)) return { kind: 'end', conversation: readConversation(value) };
  return value.error ? { kind: 'error' } : undefined;
}
