import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { standIn } from '#kit/stand-in.ts';
import { codeOf, Visitor } from '#kit/visitor.ts';
import { nowInSeconds, type Session, tokenAssuranceLevel } from './account/session.ts';
import { BackendClient } from './backend-client.ts';

let client: BackendClient;
beforeAll(() => {
  client = new BackendClient({ url: standIn.url, anonKey: standIn.key });
});

const codeFor = (email: string) => new Visitor(standIn, email).readCode();

/**
 * Confirms with the code from the email and passes the password a second time. The address must
 * have been signed up before its code can be read.
 */
async function signUp(email: string): Promise<Session> {
  await client.signUp(email, 'orchard7lane');
  return client.confirmSignUp(email, await codeFor(email), 'orchard7lane');
}

/**
 * Takes revisions of one digit only: 4 gives 10:00:04, but 10 would give 10:00:010, which is no
 * valid time.
 */
const at = (rev: number) => `2026-03-04T10:00:0${rev}.000Z`;
/**
 * The base is the revision that the writer believes is stored, or null if it expects none. The
 * plan travels as JSON text, not as an object.
 */
const write = (base: number | null, rev: number, title = 'Milk') => ({
  text: JSON.stringify(makePlan({ tasks: [makeTask(title)] })),
  base,
  rev,
  device: 'dev-a',
  writes: { 'dev-a': at(rev) },
  at: at(rev),
});

test('people can sign in with a password or a code, and replace a forgotten password', async () => {
  const email = 'ann@example.com';
  const session = await signUp(email);
  expect(session).toMatchObject({ email, userId: expect.stringMatching(/./) });
  expect(session.expiresAt - nowInSeconds()).toBeGreaterThan(3500);
  await expect(client.signInWithPassword(email, 'wrong')).rejects.toMatchObject({
    name: 'SupabaseError',
    message: 'Invalid login credentials',
    offline: false,
  });

  await client.sendPasswordCode(email);
  const code = await codeFor(email);
  // The refused password must not use up the code, because the next call succeeds with the same
  // one.
  await expect(client.resetPassword(email, code, 'short')).rejects.toThrow(/characters/);
  const { userId } = await client.resetPassword(email, code, 'meadow8gate');
  expect(userId).toBe(session.userId);
  await client.sendCode(email);
  expect((await client.verifyCode(email, await codeFor(email))).userId).toBe(userId);
  const back = await client.signInWithPassword(email, 'meadow8gate');
  expect((await client.refresh(back.refreshToken)).userId).toBe(userId);
  await expect(client.refresh('unknown')).rejects.toMatchObject({ status: 400 });
});

test('if a stranger has signed up with somebody’s address first, the owner’s password still replaces theirs', async () => {
  await client.signUp('gus@example.com', 'strangers7');
  // The stranger never confirmed the address. The owner reads the code and confirms with another
  // password, and from then on only that one works.
  await signUp('gus@example.com');
  await expect(client.signInWithPassword('gus@example.com', 'strangers7')).rejects.toThrow();
  expect(await client.signInWithPassword('gus@example.com', 'orchard7lane')).toBeTruthy();
});

test('a session that hasn’t passed the second step can’t read the plan', async () => {
  const session = await signUp('bob@example.com');
  const { id, secret } = await client.enrollTotp(session.accessToken);
  // A factor that is enrolled but not yet verified doesn't lock the session out.
  expect(await client.twoStepOk(session.accessToken)).toBe(true);
  const passed = await client.verifyTotp(session.accessToken, id, await codeOf(secret));
  expect(tokenAssuranceLevel(passed.accessToken)).toBe('aal2');

  await client.rest(passed, 'POST', 'rpc/settle_two_step', {});

  expect(await client.totpFactors(session.accessToken)).toEqual([{ id, verified: true }]);
  // The same token was sufficient before the factor was verified. It can still list the factors,
  // but no longer write.
  expect(await client.twoStepOk(session.accessToken)).toBe(false);
  await expect(client.push(session, write(null, 1))).rejects.toMatchObject({ status: 403 });
  expect(await client.push(passed, write(null, 1))).toBe(true);
  await client.removeTotp(passed.accessToken, id);
  // Without the factor, the first session works again without a new sign-in, and finds the write
  // made by the other one.
  expect(await client.pull(session)).toMatchObject({ rev: 1 });
});

test('a write is only accepted if it is based on the current revision', async () => {
  const session = await signUp('cat@example.com');
  expect(await client.peekRev(session)).toBeNull();
  expect(await client.pull(session)).toBeNull();
  expect(await client.push(session, write(null, 3))).toBe(true);
  // An outdated base gives false instead of an error. Revision 3 is stored, so null and 2 are both
  // refused, although revision 4 would be newer.
  expect(await client.push(session, write(null, 4, 'Late'))).toBe(false);
  expect(await client.push(session, write(2, 4, 'Late'))).toBe(false);
  expect(await client.push(session, write(3, 4, 'Bread'))).toBe(true);
  expect(await client.peekRev(session)).toBe(4);
  const row = await client.pull(session);
  expect(row?.doc.tasks.map(({ title }) => title)).toEqual(['Bread']);
  const last = await client.lastWrite(session);
  expect(last).toMatchObject({ rev: 4, device: 'dev-a' });
  expect(Date.parse(last?.updatedAt ?? '')).toBe(Date.parse(at(4)));
});

test('characters that the database refuses don’t prevent the plan from being saved', async () => {
  const session = await signUp('dan@example.com');
  // The null character is dropped and the lone surrogate becomes U+FFFD. The backslash followed by
  // u0000 is ordinary text and must survive. Saving twice covers the first write and a
  // replacement.
  const title = 'a\0b \ud83d 😀 \\u0000 "\n';
  expect(await client.push(session, write(null, 1, title))).toBe(true);
  expect(await client.push(session, write(1, 2, title))).toBe(true);
  expect((await client.pull(session))?.doc.tasks[0]?.title).toBe('ab \ufffd 😀 \\u0000 "\n');
});

test('no answer, or the page of a wifi that wants a sign-in, is distinguished from a refusal', async () => {
  const session = await signUp('eve@example.com');
  // Each call uses up one fault, so the third gets a real answer.
  standIn.faults.add({ fault: 'no-answer', times: 2 });
  await expect(client.peekRev(session)).rejects.toMatchObject({ status: 0, offline: true });
  await expect(client.emailEnabled()).rejects.toMatchObject({ offline: true });
  expect(await client.emailEnabled()).toBe(true);
  standIn.faults.add({ fault: 200, times: 2, body: { external: { email: false, google: false } } });
  expect([await client.emailEnabled(), await client.googleEnabled()]).toEqual([false, false]);
  expect(await client.googleEnabled()).toBe(true);
  standIn.faults.add({ fault: 503, times: 1, body: {} });
  // Unlike a missing answer, a 503 doesn't make this call fail.
  expect(await client.emailEnabled()).toBe(true);
  standIn.faults.add({ fault: 503, times: 1, body: { hint: 'Later' } });
  await expect(client.peekRev(session)).rejects.toMatchObject({ message: 'Later', status: 503 });
  standIn.faults.add({ fault: 502, times: 1, body: {} });
  await expect(client.peekRev(session)).rejects.toThrow('request failed (502)');
  standIn.faults.add({ fault: 'not-json', times: 2 });
  await expect(client.push(session, write(null, 1))).rejects.toMatchObject({ offline: true });
  await expect(client.sendCode('eve@example.com')).rejects.toMatchObject({ offline: true });
});

test('the latest accepted terms are returned', async () => {
  const session = await signUp('fay@example.com');
  expect(await client.latestTerms(session)).toBeNull();
  await client.acceptTerms(session, '2025-01-01');
  await client.acceptTerms(session, '2026-01-01');
  expect(await client.latestTerms(session)).toBe('2026-01-01');
  expect(await client.rest(session, 'POST', 'rpc/my_sign_in_methods', {})).toEqual({
    password: true,
    google: false,
  });
});

test('what is sent while the page is hidden still arrives if it is closed, unless browsers refuse that for its size', async () => {
  const session = await signUp('hal@example.com');
  vi.stubGlobal('document', { hidden: true });
  const sent = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => {
    vi.unstubAllGlobals();
    sent.mockRestore();
  });
  const send = (note: string) => client.rest(session, 'PATCH', 'shared_records?rev=eq.0', { data: { note } });
  // Browsers count all that is on its way.
  await Promise.all([send('é'.repeat(20_000)), send('é'.repeat(20_000)), send('Two seats')]);
  // The earlier requests have finished, so their bytes no longer count.
  await send('é'.repeat(20_000));
  expect(sent.mock.calls.map(([, request]) => request?.keepalive)).toEqual([true, false, true, true]);
});
