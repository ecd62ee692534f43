import type { IncomingMessage } from 'node:http';

/** Whether a host name means the machine itself. */
export function isOnThisMachine(host: string): boolean {
  return host === 'localhost' || host === '[::1]' || /^127(\.\d{1,3}){3}$/.test(host);
}

/**
 * Whether a request was made on this machine and to it by name. The name counts too: a foreign page may have
 * its own name lead here, and would then be let in as if it belonged here.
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
