import type { IncomingMessage } from 'node:http';

/** Whether a host name means the machine itself. */
export function isOnThisMachine(host: string): boolean {
  return host === 'localhost' || host === '[::1]' || /^127(\.\d{1,3}){3}$/.test(host);
}

/**
 * Whether a request was made on this machine, and addressed to it. The address counts too, because a foreign site can
 * make its own name point here, and would then be let in as if it belonged here.
 */
export function isLocalRequest(request: IncomingMessage): boolean {
  const sender = (request.socket.remoteAddress ?? '').replace(/^::ffff:/, '');
  const asked = `http://${request.headers.host ?? ''}`;
  return (
    (sender === '::1' || isOnThisMachine(sender)) &&
    URL.canParse(asked) &&
    isOnThisMachine(new URL(asked).hostname)
  );
}
