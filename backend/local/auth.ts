/*
 * Answers the requests for signing up, signing in, signing out and changing a password. Routes
 * read and check the call first, then count the attempt, and only then compare a code or password;
 * a success clears the guesses and starts a session. Work on the database runs inside asHost
 * callbacks, and failures leave as thrown refusals. Answers about an address stay the same whether
 * or not it has an account, so changes here must keep both their content and their timing alike.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { countTry, isPurpose, type Purpose, sendCode, tellOfSignUp, useCode } from './codes.ts';
import type { Claims, Database, Sql } from './database.ts';
import { type Answer, type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import { countGuess, forgetGuesses } from './guesses.ts';
import { hashPassword, passwordFits } from './passwords.ts';
import type { Account, Sessions } from './sessions.ts';
import { listFactors, requireSecondStep } from './two-step.ts';

/**
 * The limit itself is allowed: six characters pass, five are refused with status 422.
 */
const shortestPassword = 6;
/** After this many seconds, a new password requires fresh proof of who is asking. */
const recentSignIn = 24 * 3600;

/**
 * The password here is the stored hash, never the plain text. It is null for an account that was
 * made by an emailed code, or whose early password was dropped on confirming.
 */
interface User extends Account {
  password: string | null;
  confirmed: boolean;
}

/** Codes, passwords and sessions. */
export function authRoutes(database: Database, sessions: Sessions): Routes {
  // The moment of signing in is kept in seconds, not milliseconds, because proveOwner later
  // subtracts it from a time in seconds.
  const signIn = async (sql: Sql, account: Account, method: string) =>
    json(await sessions.start(sql, account, { aal: 'aal1', method, signedInAt: Date.now() / 1000 }));

  return {
    'GET /auth/v1/settings': () => json({ external: { email: true, google: true } }),

    'POST /auth/v1/otp': (call) =>
      database.asHost(async (sql) => {
        const email = readEmail(call);
        // An address that already has an account keeps its row untouched, so the lookup that
        // follows finds a user in both cases and the code goes out either way.
        await sql('insert into auth.users (email) values ($1) on conflict do nothing', [email]);
        return sendCodeIfKnown(sql, email, 'email', call);
      }),

    'POST /auth/v1/signup': (call) =>
      inSteadyTime(async () => {
        const email = readEmail(call);
        // Hashing happens before the database callback begins, so the slow work is not done inside
        // it.
        const password = await hashPassword(readNewPassword(call));
        return database.asHost(async (sql) => {
          // Setting the email to itself changes nothing, but makes the existing row count as
          // updated, so it is returned. A new or unconfirmed address therefore gives a row, while
          // a confirmed one fails the condition and gives none.
          const [created] = await sql<Account>(
            // Somebody else may sign up with the same address, so the first password stays until the address is
            // confirmed.
            `insert into auth.users (email, encrypted_password) values ($1, $2)
             on conflict (email) do update set email = excluded.email where users.email_confirmed_at is null
             returning id, email`,
            [email, password],
          );
          // The page must not learn who has an account; only the owner of the address does.
          if (created) await sendCode(sql, created, 'signup', call);
          const owner = created ? undefined : await findUser(sql, email);
          if (owner) await tellOfSignUp(sql, owner, call);
          return json({ email });
        });
      }),

    'POST /auth/v1/resend': (call) =>
      inSteadyTime(() =>
        database.asHost(async (sql) => {
          const user = await findUser(sql, readEmail(call));
          // Unknown and confirmed addresses get no code, yet receive the same empty answer as the
          // others.
          if (user && !user.confirmed) await sendCode(sql, user, 'signup', call);
          return json({});
        }),
      ),

    'POST /auth/v1/recover': (call) =>
      inSteadyTime(() => database.asHost((sql) => sendCodeIfKnown(sql, readEmail(call), 'recovery', call))),

    'POST /auth/v1/verify': async (call) => {
      const [purpose, email, code] = [readText(call, 'type'), readEmail(call), readText(call, 'token')];
      // A code for reauthentication must not start a session. It only counts in proveOwner, for
      // somebody who is signed in already.
      if (!isPurpose(purpose) || purpose === 'reauthentication') {
        throw refusal(400, 'validation_failed', 'Verify type is not known');
      }
      // Both counts are finished in calls of their own before the code is looked at, so they are
      // not part of the call that fails when the code is wrong.
      await database.asHost((sql) => countGuess(sql, call, email));
      await database.asHost((sql) => countTry(sql, email, purpose, call));
      return database.asHost(async (sql) => {
        const account = await useCode(sql, email, purpose, code, call);
        await forgetGuesses(sql, call, email);
        // Only a sign-up code keeps the password. If an unconfirmed address is verified with a
        // recovery code instead, the password chosen at sign-up is removed.
        await confirmEmail(sql, account, purpose === 'signup');
        return signIn(sql, account, purpose);
      });
    },

    'POST /auth/v1/token': async (call) => {
      const grant = call.query.get('grant_type');
      if (grant === 'refresh_token') {
        const renewed = await database.asHost((sql) => sessions.renew(sql, readText(call, 'refresh_token')));
        if (renewed) return json(renewed);
        throw refusal(400, 'refresh_token_not_found', 'This refresh token was used before or is not known.');
      }
      if (grant !== 'password') throw refusal(400, 'validation_failed', 'Grant type is not known');
      const email = readEmail(call);
      await database.asHost((sql) => countGuess(sql, call, email));
      const user = await database.asHost((sql) => findUser(sql, email));
      // The comparison also runs when no user was found, and both cases end in the same refusal,
      // so the answer doesn't tell an unknown address from a wrong password.
      if (!(await passwordFits(readText(call, 'password'), user?.password)) || !user) {
        throw refusal(400, 'invalid_credentials', 'Invalid login credentials');
      }
      await database.asHost((sql) => forgetGuesses(sql, call, email));
      // This comes after the password check on purpose: only somebody who knows the password
      // learns that the address is unconfirmed.
      if (!user.confirmed) throw refusal(400, 'email_not_confirmed', 'Email not confirmed');
      return database.asHost((sql) => signIn(sql, { id: user.id, email }, 'password'));
    },

    'POST /auth/v1/logout': async (call) => {
      const claims = await sessions.require(call);
      if (call.query.get('scope') !== 'local') throw refusal(400, 'validation_failed', 'Scope is not known');
      await database.asHost((sql) => sessions.end(sql, claims, 'this'));
      return { status: 204 };
    },

    'GET /auth/v1/user': async (call) => {
      const { sub, email } = await sessions.require(call);
      return json({ id: sub, email, factors: await database.asHost((sql) => listFactors(sql, sub)) });
    },

    'GET /auth/v1/reauthenticate': async (call) => {
      const { sub, email } = await sessions.require(call);
      await database.asHost((sql) => sendCode(sql, { id: sub, email }, 'reauthentication', call));
      return json({});
    },

    'PUT /auth/v1/user': async (call) => {
      const claims = await sessions.require(call);
      const password = readNewPassword(call);
      const hash = await hashPassword(password);
      await database.asHost(async (sql) => {
        // A guess is counted only if a code was sent along; without one there is nothing to guess.
        if (readJson(call).nonce !== undefined) await countGuess(sql, call, claims.email);
        await countTry(sql, claims.email, 'reauthentication', call);
      });
      return database.asHost(async (sql) => {
        await proveOwner(sql, call, claims);
        const user = await findUser(sql, claims.email);
        // The new plain password is compared with the old hash, since two hashes of the same
        // password need not be equal. An account without a password passes null.
        if (await passwordFits(password, user?.password ?? null)) {
          throw refusal(422, 'same_password', 'New password should be different from the old password.');
        }
        await sql('update auth.users set encrypted_password = $1 where id = $2', [hash, claims.sub]);
        // Sessions elsewhere end with the old password, while the one that asked goes on.
        await sessions.end(sql, claims, 'others');
        await forgetGuesses(sql, call, claims.email);
        return json({ id: claims.sub, email: claims.email });
      });
    },
  };
}

/**
 * The least time in milliseconds that such an answer takes. It only evens out the timing while the
 * work itself fits into it.
 */
const steadyMs = 150;

/**
 * Delays an answer that is the same for all addresses. Otherwise, its timing would tell which addresses have an
 * account.
 */
async function inSteadyTime(answer: () => Promise<Answer>): Promise<Answer> {
  // Both start together, so the wait is not added on top: work of 40 ms is answered after about
  // 150 ms, not 190.
  const [given] = await Promise.all([answer(), wait(steadyMs)]);
  return given;
}

/**
 * Marks the account's address as confirmed. A password that was chosen before may be a stranger's. It only stays when
 * the code was the one for that very sign-up.
 */
export async function confirmEmail(sql: Sql, account: Account, keepPassword: boolean): Promise<void> {
  // The case has no else branch, so a password that is not kept becomes null. An address that is
  // already confirmed matches no row, which protects a password set since then from later codes.
  await sql(
    `update auth.users set email_confirmed_at = now(),
       encrypted_password = case when $2::boolean then encrypted_password end
     where id = $1 and email_confirmed_at is null`,
    [account.id, keepPassword],
  );
}

/**
 * Requires proof that the owner is asking. A session that was left open somewhere must not be enough to take over an
 * account with a new password.
 */
async function proveOwner(sql: Sql, call: Call, claims: Claims): Promise<void> {
  // The limit is 86,400 seconds: a sign-in 23 hours ago is recent, one 25 hours ago is not.
  const recent = Date.now() / 1000 - claims.signedInAt < recentSignIn;
  // Somebody who has lost the password proves the e-mail address instead, and still has to pass the second step
  // afterwards.
  if (!(recent && claims.method === 'recovery')) await requireSecondStep(sql, claims);
  // A code that is sent must be right even if the sign-in is recent. Without a code, a recent
  // sign-in is enough and an older one is refused.
  if (readJson(call).nonce !== undefined) {
    await useCode(sql, claims.email, 'reauthentication', readText(call, 'nonce'), call);
  } else if (!recent) {
    throw refusal(400, 'reauthentication_needed', 'Password update requires reauthentication');
  }
}

async function sendCodeIfKnown(sql: Sql, email: string, purpose: Purpose, call: Call) {
  const user = await findUser(sql, email);
  if (user) await sendCode(sql, user, purpose, call);
  return json({});
}

async function findUser(sql: Sql, email: string): Promise<User | undefined> {
  // The comparison is exact, so callers must pass the address in the lower-case form that
  // readEmail gives.
  const [user] = await sql<User>(
    `select id, email, encrypted_password as password, email_confirmed_at is not null as confirmed
     from auth.users where email = $1`,
    [email],
  );
  return user;
}

function refusal(status: number, code: string, text: string): Refusal {
  return new Refusal(status, { error_code: code, msg: text });
}

function readText(call: Call, name: string): string {
  // A missing field is undefined and so is refused like a number or an object. An empty text
  // passes.
  const value = readJson(call)[name];
  if (typeof value !== 'string') throw refusal(400, 'validation_failed', `Send "${name}" as text`);
  return value;
}

function readEmail(call: Call): string {
  const email = readText(call, 'email').trim().toLowerCase();
  if (!/^[^\s@]+@\S+$/.test(email)) throw refusal(400, 'validation_failed', 'That is not an email address');
  return email;
}

function readNewPassword(call: Call): string {
  const password = readText(call, 'password');
  if (password.length >= shortestPassword) return password;
  throw refusal(422, 'weak_password', `Password should be at least ${shortestPassword} characters.`);
}
