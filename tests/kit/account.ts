import { inject } from 'vitest';
import { standInKey } from '../../backend/local/stand-in-key.ts';
import { makePlan } from './plans.ts';
import { Visitor } from './visitor.ts';

/**
 * Signs up a new person and returns what their device stores from then on: a session, the accepted terms and a plan
 * whose welcome is already over. A visit that starts with this is ready for work.
 */
export async function signedIn(email: string, address = inject('address')): Promise<Record<string, string>> {
  const url = new URL(address).origin;
  const { id, token, refreshToken } = await Visitor.arrive({ url, key: standInKey() }, email);
  const kept = {
    'orvane.session.v1': {
      accessToken: token,
      refreshToken,
      expiresAt: Math.floor(Date.now() / 1000) + 3600,
      userId: id,
      email,
    },
    // The plan belongs to this person, and was not found on the device.
    'orvane.sync.v1': { userId: id },
    'orvane.terms.v1': { userId: id, version: '2026-11-11' },
    'orvane.welcomed': 1,
    'orvane.data.v1': makePlan({ settings: { betaNoticeSeen: true, calendarInviteSeen: true } }),
  };
  return Object.fromEntries(Object.entries(kept).map(([key, value]) => [key, JSON.stringify(value)]));
}
