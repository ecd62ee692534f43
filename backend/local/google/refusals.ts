import { Refusal } from '../exchange.ts';
import type { Fault } from '../faults.ts';

interface GoogleFault {
  fault: number;
  body: object;
}

/** An answer by which Google refuses something. */
function refused(code: number, message: string, reason: string, more: object = {}): GoogleFault {
  return {
    fault: code,
    body: { error: { code, message, errors: [{ message, domain: 'global', reason }], ...more } },
  };
}

/**
 * Ways in which Google can refuse a request. Tests switch them on: `faults.add({ ...googleFaults.quota, at:
 * 'googleTasks' })`.
 */
export const googleFaults = {
  expired: refused(
    401,
    'Request had invalid authentication credentials. Expected OAuth 2 access token, login cookie or other valid authentication credential.',
    'authError',
    { status: 'UNAUTHENTICATED' },
  ),
  missingScope: refused(403, 'Request had insufficient authentication scopes.', 'insufficientPermissions', {
    status: 'PERMISSION_DENIED',
    details: [
      { '@type': 'type.googleapis.com/google.rpc.ErrorInfo', reason: 'ACCESS_TOKEN_SCOPE_INSUFFICIENT' },
    ],
  }),
  readOnly: refused(403, 'You need to have writer access to this calendar.', 'requiredAccessLevel'),
  quota: refused(403, 'Quota exceeded.', 'quotaExceeded'),
  notFound: refused(404, 'Not Found', 'notFound'),
  duplicate: refused(409, 'The requested identifier already exists.', 'duplicate'),
  gone: refused(410, 'Resource has been deleted', 'deleted'),
  broken: refused(500, 'Backend Error', 'backendError'),
} satisfies Record<string, Fault>;

/** The refusal of a request in the form that Google uses, to be thrown while answering it. */
export function refuse(why: keyof typeof googleFaults): Refusal {
  const { fault, body } = googleFaults[why];
  return new Refusal(fault, body);
}

/** The refusal of a request whose content makes no sense. */
export function invalid(message: string): Refusal {
  const { fault, body } = refused(400, message, 'invalid');
  return new Refusal(fault, body);
}
