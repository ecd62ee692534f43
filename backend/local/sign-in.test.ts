import { request } from 'node:http';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { codeOf, password, Visitor } from '#kit/visitor.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
});
afterAll(() => standIn.close());
afterEach(() => {
  vi.useRealTimers();
});

/** Lets hours pass on the clock, but not for the timers of the connection. */
function letHoursPass(hours: number): void {
  // Calls add up, because Date.now() already gives the moved time when the next call reads it: 0.1
  // and then 1 make 1.1 hours. Between calls the faked clock stands still, so letHoursPass(0) just
  // freezes it.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 });
}

const day = 24;

test('a person signs up with a password and the code sent, then signs in', async () => {
  // The capital letters matter: the session below has to show the address in lower case.
  const ann = new Visitor(standIn, 'Ann@Example.com');
  expect(await ann.ask('GET', '/auth/v1/settings')).toMatchObject({ body: { external: { email: true } } });
  await ann.ask('POST', '/auth/v1/signup', { email: ann.email, password });
  const first = await ann.readCode();

  expect(await ann.signIn()).toMatchObject({ status: 400, body: { msg: 'Email not confirmed' } });
  // Six minutes pass, since an address gets a code no more than once a minute.
  letHoursPass(0.1);
  await ann.ask('POST', '/auth/v1/resend', { email: ann.email, type: 'signup' });
  const second = await ann.readCode();
  // Two codes can be equal by chance. Then the first would rightly be accepted, so it is tried
  // only if they differ.
  if (first !== second) expect((await ann.verify('signup', first)).status).toBe(403);
  // A code counts only for the purpose it was sent for. This refusal must not use it up, because
  // the next step still needs it.
  expect((await ann.verify('recovery', second)).status).toBe(403);

  const session = await ann.verify('signup', second);
  expect(session.body).toMatchObject({ expires_in: 3600, user: { email: 'ann@example.com' } });
  // The same code a second time is refused, so a code signs in once.
  expect(await ann.verify('signup', second)).toMatchObject({
    body: { msg: 'Token has expired or is invalid' },
  });

  expect(await ann.signIn('wrong')).toMatchObject({
    status: 400,
    body: { msg: 'Invalid login credentials' },
  });
  expect((await ann.signIn()).body.user).toEqual(session.body.user);
});

test('signing up again changes nothing for the owner of an account', async () => {
  const bea = await Visitor.arrive(standIn, 'bea@example.com');
  const stranger = new Visitor(standIn, bea.email);
  const answer = await stranger.ask('POST', '/auth/v1/signup', { email: bea.email, password: 'another77' });
  // The answer is a plain 200, although the address is taken. The proof that nothing changed comes
  // after it: the new password fails and the old one still works.
  expect(answer.status).toBe(200);
  expect(await bea.readCode()).toBe('');
  expect((await stranger.signIn('another77')).status).toBe(400);
  expect((await bea.signIn()).status).toBe(200);
});

test('a password chosen before the address was confirmed no longer works once the owner has signed in', async () => {
  const owner = new Visitor(standIn, 'cleo@example.com');
  // Anybody can sign up with an address they do not own. This password is therefore set before its
  // owner has proved anything.
  await owner.ask('POST', '/auth/v1/signup', { email: owner.email, password: 'strangers7' });
  await owner.ask('POST', '/auth/v1/otp', { email: owner.email, create_user: true });
  owner.take(await owner.verify('email', await owner.readCode()));
  // Signing in with the mailed code confirmed the address and dropped the earlier password, so the
  // account now has neither a password nor Google.
  expect((await owner.signIn('strangers7')).status).toBe(400);
  expect((await owner.call('my_sign_in_methods')).body).toEqual({ password: false, google: false });
});

test('codes and sessions work for an hour; a renewal can be repeated, but an older token ends the session', async () => {
  const dan = new Visitor(standIn, 'dan@example.com');
  await dan.ask('POST', '/auth/v1/otp', { email: dan.email, create_user: true });
  // 1.1 hours are 66 minutes, just past the hour that a code is valid.
  letHoursPass(1.1);
  expect((await dan.verify('email', await dan.readCode())).status).toBe(403);
  await dan.ask('POST', '/auth/v1/otp', { email: dan.email, create_user: true });
  dan.take(await dan.verify('email', await dan.readCode()));

  // The access token has run out after 66 minutes, but the refresh token still works. The 401
  // comes from age alone, not from an ended session.
  letHoursPass(1.1);
  expect(await dan.ask('GET', '/auth/v1/user')).toMatchObject({ status: 401, body: { msg: 'JWT expired' } });
  const renew = (refresh_token: string) =>
    dan.ask('POST', '/auth/v1/token?grant_type=refresh_token', { refresh_token });
  const first = dan.refreshToken;
  // Two renewals at the same moment, as from two open tabs, have to give the same new token.
  // Otherwise one of them would be left with a token that does not work.
  const answers = await Promise.all([renew(first), renew(first)]);
  const [second, same] = answers.map(({ body }) => body.refresh_token);
  expect(same).toBe(second);
  // Using the second token makes the first one two steps old. From here on, it no longer passes as
  // a repeated renewal.
  dan.take(await renew(second));
  expect((await dan.ask('GET', '/auth/v1/user')).status).toBe(200);

  // The chain is first, second, third. Presenting the first again is refused and ends the whole
  // session, so the third refresh token and the access token that worked a moment ago fail as
  // well.
  const stolen = await renew(first);
  expect(stolen).toMatchObject({ status: 400, body: { msg: expect.stringMatching(/refresh token/i) } });
  expect((await renew(dan.refreshToken)).status).toBe(400);
  expect((await dan.ask('GET', '/auth/v1/user')).status).toBe(401);
});

test('a sign-out ends its own session, and a new password ends all other sessions of the account', async () => {
  const hal = await Visitor.arrive(standIn, 'hal@example.com');
  const devices = await Promise.all(
    [1, 2, 3].map(async () => {
      const device = new Visitor(standIn, hal.email);
      device.take(await device.signIn());
      return device;
    }),
  );
  // Tells whether a session still lives by renewing it. The new tokens have to be kept, because a
  // renewal replaces the refresh token and an outdated one would end the session by itself.
  const canGoOn = async (device: Visitor) => {
    const renewed = await device.ask('POST', '/auth/v1/token?grant_type=refresh_token', {
      refresh_token: device.refreshToken,
    });
    if (renewed.status === 200) device.take(renewed);
    return renewed.status === 200;
  };
  const goingOn = async () => {
    const found: boolean[] = [];
    for (const device of devices) found.push(await canGoOn(device));
    return found;
  };
  // With the scope "local", signing out ends the session of the first device and leaves the other
  // two.
  expect((await devices[0]?.ask('POST', '/auth/v1/logout?scope=local'))?.status).toBe(204);
  expect(await goingOn()).toEqual([false, true, true]);
  // The second device changes the password and keeps its own session, while the third one loses
  // its session. The first had already ended, which gives false, true, false.
  await devices[1]?.ask('PUT', '/auth/v1/user', { password: 'meadow88' });
  expect(await goingOn()).toEqual([false, true, false]);
});

test('a session that has ended changes nothing about its account, and gets no access that would last', async () => {
  const lou = await Visitor.arrive(standIn, 'lou@example.com');
  const { body: share } = await lou.ask(
    'POST',
    '/rest/v1/shares?select=id',
    { object_id: 'l-1' },
    { prefer: 'return=representation' },
  );
  // A real share with one member exists before the sessions end, so the later attempts to add a
  // member or raise a role have something they could change.
  const member = { share_id: share[0].id, email: 'viewer@example.com', role: 'viewer' };
  expect((await lou.ask('POST', '/rest/v1/share_members', member)).status).toBe(201);
  const [left, lost] = await Promise.all(
    [1, 2].map(async () => {
      const device = new Visitor(standIn, lou.email);
      device.take(await device.signIn());
      return device;
    }),
  );
  // The two sessions end in different ways: the first by its own sign-out, the second because the
  // password is changed from another session. Both still hold access tokens that have not run out.
  await left?.ask('POST', '/auth/v1/logout?scope=local');
  await lou.ask('PUT', '/auth/v1/user', { password: 'meadow88' });
  const endpoint = 'https://push.example.com/1';
  for (const thief of [left, lost]) {
    // The requests cover the account, its factors, table rows and database functions, because each
    // of these paths has to notice the ended session by itself.
    const answers = await Promise.all([
      thief?.ask('PUT', '/auth/v1/user', { password: 'stolen777' }),
      thief?.ask('POST', '/auth/v1/factors', { factor_type: 'totp', friendly_name: 'mine' }),
      thief?.ask('POST', '/api/account/delete', { email: lou.email }),
      thief?.ask('POST', '/api/oauth/approve', { allow: true, level: 'write' }),
      thief?.ask('POST', '/rest/v1/push_subscriptions', { endpoint, p256dh: 'a', auth: 'b' }),
      thief?.ask('POST', '/rest/v1/share_members', { ...member, email: 'thief@example.com' }),
      thief?.ask('PATCH', `/rest/v1/share_members?share_id=eq.${share[0].id}`, { role: 'coowner' }),
      thief?.call('calendar_feed_new', { p_scope: 'all' }),
      thief?.call('register_press_device'),
      thief?.call('register_push_device', { p_token: 'phone', p_platform: 'android' }),
      thief?.call('agent_revoke', { p_id: lou.id, p_on: true }),
      thief?.call('remove_my_password'),
      thief?.call('settle_two_step'),
      thief?.call('undo_sign_up'),
    ]);
    // Status and message are compared as one text. A refusal for another reason, such as a missing
    // right, would therefore not pass as an ended session.
    const ended = expect.stringMatching(/^401 This session has ended/);
    const told = answers.map((answer) => `${answer?.status} ${answer?.body?.message}`);
    expect(told).toEqual(told.map(() => ended));
  }
  // The password from the rightful change still works, so "stolen777" never took effect. The
  // session that made the change can still create what the ended ones could not.
  expect((await lou.signIn('meadow88')).status).toBe(200);
  expect((await lou.call('calendar_feed_new', { p_scope: 'all' })).status).toBe(200);
});

test('an address gets a code once a minute, and nobody else can use up the tries of who asked for it', async () => {
  const mia = await Visitor.arrive(standIn, 'mia@example.com');
  // The clock is frozen so that the minute between two codes cannot pass while the requests run.
  letHoursPass(0);
  const forgot = async (email = mia.email) => {
    const { status, body } = await mia.ask('POST', '/auth/v1/recover', { email });
    return [status, body];
  };
  const mails = async () => (await mia.ask('GET', `/outbox.json?to=${mia.email}`)).body.length;
  const verifyFrom = (address: string, token: string) =>
    askFrom(address, '/auth/v1/verify', { email: mia.email, type: 'recovery', token });
  const before = await mails();
  // A known address, the same one again within the minute, and an unknown one get identical
  // answers. Nobody can learn from them which addresses have an account.
  const answers = [await forgot(), await forgot(), await forgot('nobody@example.com')];
  expect(answers).toEqual(answers.map(() => [200, {}]));
  for (let time = 0; time < 2; time++) {
    await mia.ask('POST', '/auth/v1/signup', { email: mia.email, password: 'strangers7' });
  }
  // Two requests for a recovery and two sign-ups went to this address, yet only two mails were
  // added.
  expect(await mails()).toBe(before + 2);

  // A fiftieth of an hour is 72 seconds, just enough for a new code.
  letHoursPass(1 / 50);
  await forgot();
  const code = await mia.readCode();
  // Six wrong tries come from two other addresses, more than the five after which a guesser has to
  // wait.
  for (const address of ['127.0.0.2', '127.0.0.3']) {
    for (let time = 0; time < 3; time++) expect(await verifyFrom(address, 'wrong')).toBe(403);
  }
  // Even the right code is refused from a further address, while the visitor who asked for it
  // still gets in. This order matters: after her success the code would be used up, and the
  // refusal would prove nothing.
  expect(await verifyFrom('127.0.0.4', code)).toBe(403);
  expect((await mia.verify('recovery', code)).status).toBe(200);
});

test('after five wrong codes, the next one has to wait, and each code of an authenticator works once', async () => {
  const ida = await Visitor.arrive(standIn, 'ida@example.com');
  const forgot = () => ida.ask('POST', '/auth/v1/recover', { email: ida.email });
  // On a slow machine, the waiting times could end by themselves, so the clock stands still. Then the three codes that
  // are valid at this moment have to be enough. Shortly before the next codes begin, only two of them would still work,
  // so the clock is set to the beginning of a period.
  letHoursPass(1 / 120 - (Date.now() % 30_000) / 3_600_000);
  await forgot();
  // Makes the given number of wrong tries, then returns the status for the right code.
  const guess = async (times: number) => {
    for (let time = 0; time < times; time++) await ida.verify('recovery', 'wrong');
    return (await ida.verify('recovery', await ida.readCode())).status;
  };
  // After five wrong codes the right one is refused too. Six minutes later the same code is
  // accepted, so the refusal had not used it up.
  expect(await guess(5)).toBe(429);
  letHoursPass(0.1);
  expect(await guess(0)).toBe(200);
  await forgot();
  // Four wrong tries stay below the limit, and the five from before no longer count.
  expect(await guess(4)).toBe(200);

  const { factor, secret } = await ida.turnOnTwoStep();
  const seen = await codeOf(secret);
  expect((await ida.passSecondStep(factor, seen)).status).toBe(200);
  const tries: number[] = [];
  // The used code counts as a wrong try. With the four made-up ones that makes five, so the last
  // code gets 429 although it is fresh and valid.
  for (const code of [seen, '1', '2', '3', '4', await codeOf(secret)]) {
    tries.push((await ida.passSecondStep(factor, code)).status);
  }
  expect(tries).toEqual([422, 422, 422, 422, 422, 429]);
  letHoursPass(0.1);
  expect((await ida.passSecondStep(factor, await codeOf(secret))).status).toBe(200);
});

test('somebody who guesses passwords has to wait longer and longer, but locks nobody else out', async () => {
  const kim = await Visitor.arrive(standIn, 'kim@example.com');
  letHoursPass(0);
  const guess = async (times: number, typed = 'wrong', email = kim.email) => {
    const stranger = new Visitor(standIn, email);
    const answers: number[] = [];
    for (let time = 0; time < times; time++) answers.push((await stranger.signIn(typed)).status);
    return answers;
  };
  // An address without an account is slowed down in the same way, so the waiting does not reveal
  // which accounts exist.
  for (const email of [kim.email, 'nobody@example.com']) {
    expect(await guess(7, 'wrong', email)).toEqual([400, 400, 400, 400, 400, 429, 429]);
  }
  expect(await guess(1, password)).toEqual([429]);
  expect(
    await askFrom('127.0.0.2', '/auth/v1/token?grant_type=password', { email: kim.email, password }),
  ).toBe(200);
  // Seven seconds are enough for one more try. That try is wrong, so a longer wait begins and the
  // second gets 429.
  letHoursPass(7 / 3600);
  expect(await guess(2)).toEqual([400, 429]);
  // This time seven seconds are too short. Five more make twelve, which are enough, so the refused
  // try in between did not start the wait again.
  letHoursPass(7 / 3600);
  expect(await guess(1)).toEqual([429]);
  letHoursPass(5 / 3600);
  expect(await guess(1, password)).toEqual([200]);
  // The successful sign-in cleared the count. Otherwise the second wrong try would already get
  // 429.
  expect(await guess(2)).toEqual([400, 400]);
});

/** Sends a request from another address of the network, and returns the status of the answer. */
function askFrom(localAddress: string, path: string, body: object): Promise<number | undefined> {
  const headers = { apikey: standIn.key, 'content-type': 'application/json' };
  const options = { method: 'POST', localAddress, headers };
  return new Promise((done, fail) => {
    // The body is not needed, but it has to be drained with resume(), or the answer would never
    // end and would keep its connection busy.
    request(standIn.url + path, options, (answer) => done(answer.resume().statusCode))
      .once('error', fail)
      .end(JSON.stringify(body));
  });
}

test('a forgotten password is replaced with a code, and an old sign-in needs new proof before a change', async () => {
  const eve = await Visitor.arrive(standIn, 'eve@example.com');
  await eve.ask('POST', '/auth/v1/recover', { email: eve.email });
  eve.take(await eve.verify('recovery', await eve.readCode()));
  // The account still has its first password, and setting the same one again is refused with a
  // code of its own.
  expect((await eve.ask('PUT', '/auth/v1/user', { password })).body.error_code).toBe('same_password');
  expect((await eve.ask('PUT', '/auth/v1/user', { password: 'meadow88' })).status).toBe(200);
  expect((await eve.signIn()).status).toBe(400);
  eve.take(await eve.signIn('meadow88'));

  // After 25 hours the access token has run out, so the session is renewed first. The renewal does
  // not count as a new sign-in, and the change still asks for proof.
  letHoursPass(day + 1);
  eve.take(
    await eve.ask('POST', '/auth/v1/token?grant_type=refresh_token', { refresh_token: eve.refreshToken }),
  );
  const change = (nonce?: string) => eve.ask('PUT', '/auth/v1/user', { password: 'harbour99', nonce });
  expect((await change()).body.error_code).toBe('reauthentication_needed');
  await eve.ask('GET', '/auth/v1/reauthenticate');
  // A wrong code is refused without spoiling the one that was mailed, which works right after.
  expect((await change('12345')).status).toBe(422);
  expect((await change(await eve.readCode())).status).toBe(200);
  expect((await eve.signIn('harbour99')).status).toBe(200);
});

test('an account with an authenticator is closed to a session that has only the password', async () => {
  const fay = await Visitor.arrive(standIn, 'fay@example.com');
  // This factor is never confirmed. It must not close the account, and later it must not serve as
  // a way around the real one.
  const left = await fay.ask('POST', '/auth/v1/factors', { factor_type: 'totp', friendly_name: 'left over' });
  expect(left.body.totp.qr_code).toMatch(/^data:image\/svg/);
  // The row and the photo are stored before the second step is turned on, so the empty answer and
  // the 404 below mean "hidden", not "nothing there".
  await fay.ask('POST', '/rest/v1/orvane_store', { rev: 1, doc: { version: 26 }, device: 'dev-1' });
  await fay.ask('POST', `/storage/v1/object/photos/${fay.id}/p1`, new Uint8Array([1]));
  expect((await fay.call('two_step_ok')).body).toBe(true);
  const { factor, secret } = await fay.turnOnTwoStep();

  const thief = new Visitor(standIn, fay.email);
  thief.take(await thief.signIn());
  expect((await thief.call('two_step_ok')).body).toBe(false);
  // Reading gives an empty list instead of an error, while the attempts to write or change
  // something get 403.
  expect((await thief.ask('GET', '/rest/v1/orvane_store?select=rev')).body).toEqual([]);
  const refused = await Promise.all([
    thief.ask('POST', '/rest/v1/orvane_store', { user_id: fay.id, rev: 2, doc: {} }),
    thief.ask('POST', '/auth/v1/factors', { factor_type: 'totp', friendly_name: 'mine' }),
    thief.passSecondStep(left.body.id, await codeOf(left.body.totp.secret)),
    thief.ask('DELETE', `/auth/v1/factors/${factor}`),
    thief.ask('PUT', '/auth/v1/user', { password: 'stolen777' }),
    thief.ask('POST', '/api/account/delete', { email: fay.email }),
    thief.call('register_push_device', { p_token: 'phone', p_platform: 'android' }),
    thief.call('claim_note_edits'),
    thief.ask('POST', '/functions/v1/assistant-chat', { message: '' }),
  ]);
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 403));
  expect((await thief.ask('GET', `/storage/v1/object/authenticated/photos/${fay.id}/p1`)).status).toBe(404);

  // The one thing left open to this session is the second step itself, so a wrong code gets 422
  // and not 403.
  const wrong = await thief.passSecondStep(factor, 'wrong');
  expect(wrong).toMatchObject({ status: 422, body: { msg: 'Invalid TOTP code entered' } });
  fay.take(await fay.signIn());
  const factors = (await fay.ask('GET', '/auth/v1/user')).body.factors;
  expect(factors).toContainEqual(
    expect.objectContaining({ id: factor, factor_type: 'totp', status: 'verified' }),
  );
  fay.take(await fay.passSecondStep(factor, await codeOf(secret)));
  expect((await fay.ask('GET', '/rest/v1/orvane_store?select=rev')).body).toEqual([{ rev: 1 }]);
  await fay.ask('DELETE', `/auth/v1/factors/${factor}`);
  // Without the factor, a sign-in with the password alone is enough again.
  thief.take(await thief.signIn());
  expect((await thief.call('two_step_ok')).body).toBe(true);
});

test('Google signs in to the same account, hands tokens to this machine only, and can replace the password', async () => {
  const gil = await Visitor.arrive(standIn, 'gil@example.com');
  // The password is the only way into this account so far, so it cannot be removed. After the
  // sign-in with Google, the same call succeeds.
  expect((await gil.call('remove_my_password')).status).toBe(400);
  // The redirect is not followed, because the tokens are in its location header and nothing has to
  // listen at the target.
  const authorize = (back: string) =>
    fetch(`${standIn.url}/auth/v1/authorize`, {
      method: 'POST',
      body: new URLSearchParams({ email: gil.email, redirect_to: back }),
      redirect: 'manual',
    });
  expect((await authorize('https://elsewhere.example/')).status).toBe(400);
  // This host merely begins with "localhost", so comparing the beginning of the address would not
  // be enough.
  expect((await authorize('http://localhost.elsewhere.example/')).status).toBe(400);

  const location = (await authorize('http://localhost:4173/app')).headers.get('location') ?? '';
  expect(location).toMatch(/^http:\/\/localhost:4173\/app#access_token=/);
  // The tokens come after the "#", a part that browsers do not send to servers. slice(1) removes
  // the "#" before the rest is read like a query.
  gil.token = new URLSearchParams(new URL(location).hash.slice(1)).get('access_token') ?? '';
  expect((await gil.ask('GET', '/auth/v1/user')).body.id).toBe(gil.id);
  expect((await gil.call('my_sign_in_methods')).body).toEqual({ password: true, google: true });
  expect((await gil.call('remove_my_password')).status).toBe(204);
  expect((await gil.signIn()).status).toBe(400);
});

test('an account can only be taken back while it has not been used since the sign-in that made it', async () => {
  const [unwanted, agreed, planned, returned] = await Promise.all(
    ['unwanted', 'agreed', 'planned', 'returned'].map(async (name) => {
      const visitor = new Visitor(standIn, `${name}@example.com`);
      await visitor.comeFromGoogle();
      return visitor;
    }),
  );
  const known = await Visitor.arrive(standIn, 'known@example.com');
  await agreed?.ask('POST', '/rest/v1/terms_acceptance', { terms_version: '1' });
  await planned?.ask('POST', '/rest/v1/orvane_store', { rev: 1, doc: {} });
  // This is a real wait, as the clock is not faked here. It puts two seconds between the first and
  // the second sign-in of "returned".
  await new Promise((done) => setTimeout(done, 2000));
  await returned?.comeFromGoogle();
  // The answer of the call itself is ignored. What counts is whether the session still finds its
  // account: 401 for the untouched one, 200 for those that accepted terms, stored a plan, came
  // back or had signed up earlier.
  const statuses = [unwanted, agreed, planned, returned, known].map(async (visitor) => {
    await visitor?.call('undo_sign_up');
    return (await visitor?.ask('GET', '/auth/v1/user'))?.status;
  });
  expect(await Promise.all(statuses)).toEqual([401, 200, 200, 200, 200]);
});
