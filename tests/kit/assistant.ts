import { onTestFinished, vi } from 'vitest';
import { sessionKey } from '#cloud/account/session.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import type { AssistantMessage } from '#cloud/assistant/chat-answers.ts';
import { buildConfig } from '#foundation/build-settings.ts';

/** A message of the conversation; its text is also its id. */
export function said(
  direction: AssistantMessage['direction'],
  body: string,
  createdAt = new Date().toISOString(),
): AssistantMessage {
  return { id: body, direction, body, created_at: createdAt };
}

/** An answer that arrives in pieces, which the test sends one by one. */
export function openStream() {
  let control: ReadableStreamDefaultController<Uint8Array> | undefined;
  const body = new ReadableStream<Uint8Array>({
    start(given) {
      control = given;
    },
  });
  const encoder = new TextEncoder();
  return {
    answer: new Response(body, { headers: { 'content-type': 'application/x-ndjson' } }),
    write: (text: string) => control?.enqueue(encoder.encode(text)),
    tell: (record: object) => control?.enqueue(encoder.encode(`${JSON.stringify(record)}\n`)),
    end: () => control?.close(),
    breakOff: () => control?.error(new Error('The line is dead')),
  };
}

/**
 * Signs in somebody who can talk to the Assistant, and whose conversation has not started on this device. Returns the
 * function that answers instead of the Assistant's service; at first, no messages exist.
 */
export function meetAssistant() {
  const before = { ...buildConfig };
  Object.assign(buildConfig, { backendUrl: 'https://backend.example', backendKey: 'sb_publishable_x' });
  const expiresAt = Math.floor(Date.now() / 1000) + 3600;
  localStorage.setItem(sessionKey, JSON.stringify({ accessToken: 'token', userId: 'ann', expiresAt }));
  const service = vi.fn<typeof fetch>(async () => Response.json({ messages: [] }));
  vi.stubGlobal('fetch', service);
  const forget = () => {
    assistantChat.draft = '';
    assistantChat.forget();
  };
  forget();
  onTestFinished(() => {
    forget();
    vi.unstubAllGlobals();
    localStorage.removeItem(sessionKey);
    Object.assign(buildConfig, before);
  });
  return service;
}
