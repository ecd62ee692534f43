import { createHash, createHmac, randomBytes, randomUUID } from 'node:crypto';
import { errors, jwtVerify, SignJWT } from 'jose';
import type { Claims, Database, Sql } from './database.ts';
import { type Call, Refusal } from './exchange.ts';
import { standInKey } from './stand-in-key.ts';

export interface Account {
  id: string;
  email: string;
}

/** How a person signed in. Renewed tokens keep this. */
export type SignIn = Pick<Claims, 'aal' | 'method' | 'signedInAt'>;

/** A session in the form in which the page gets it. */
export interface SessionAnswer {
  access_token: string;
  token_type: 'bearer';
  expires_in: number;
  expires_at: number;
  refresh_token: string;
  user: Account;
}

const lifetime = 3600;

/** Starts sessions, and finds out from the token of a request whose it is. */
export class Sessions {
  private readonly database: Database;
  private readonly key: Uint8Array;

  private constructor(database: Database, key: Uint8Array) {
    this.database = database;
    this.key = key;
  }

  /** Tokens are signed with a key made when the database is first opened. */
  static async open(database: Database): Promise<Sessions> {
    const secret = await database.asHost(async (sql) => {
      await sql(
        'insert into stand_in.signing_key select $1 where not exists (select from stand_in.signing_key)',
        [randomBytes(32).toString('base64')],
      );
      const [row] = await sql<{ secret: string }>('select secret from stand_in.signing_key');
      return row?.secret ?? '';
    });
    return new Sessions(database, Buffer.from(secret, 'base64'));
  }

  /** Starts a session, or continues the one with a known id. */
  async start(
    sql: Sql,
    account: Account,
    signIn: SignIn,
    known?: string,
    refreshToken = randomBytes(24).toString('base64url'),
  ): Promise<SessionAnswer> {
    const sessionId = known ?? randomUUID();
    if (!known) {
      await sql('update auth.users set last_sign_in_at = now() where id = $1', [account.id]);
      await sql('insert into auth.sessions (id, user_id) values ($1, $2)', [sessionId, account.id]);
    }
    await sql(
      `insert into stand_in.refresh_tokens (digest, user_id, aal, method, signed_in_at, session_id)
       values ($1, $2, $3, $4, to_timestamp($5::float8), $6) on conflict do nothing`,
      [digestOf(refreshToken), account.id, signIn.aal, signIn.method, signIn.signedInAt, sessionId],
    );
    const expiresAt = Math.floor(Date.now() / 1000) + lifetime;
    const claims = { email: account.email, role: 'authenticated', session_id: sessionId, ...signIn };
    const accessToken = await new SignJWT(claims)
      .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
      .setSubject(account.id)
      .setIssuedAt()
      .setExpirationTime(expiresAt)
      .sign(this.key);
    return {
      access_token: accessToken,
      token_type: 'bearer',
      expires_in: lifetime,
      expires_at: expiresAt,
      refresh_token: refreshToken,
      user: account,
    };
  }

  /**
   * Renews a session; undefined if it can't be renewed.
   *
   * The answer to a refresh token can be lost. So until the next token is used, the same one is given again. If an even
   * older token comes, two devices are using the session, of which one must have stolen it, and the session ends.
   */
  async renew(sql: Sql, refreshToken: string): Promise<SessionAnswer | undefined> {
    const [known] = await sql<Account & SignIn & { sessionId: string }>(
      `update stand_in.refresh_tokens t set is_used = true from auth.users u
       where t.digest = $1 and u.id = t.user_id
       returning u.id, u.email, t.session_id as "sessionId", t.aal, t.method,
         extract(epoch from t.signed_in_at)::float8 as "signedInAt"`,
      [digestOf(refreshToken)],
    );
    if (!known) return undefined;
    const { id, email, sessionId, ...signIn } = known;
    const next = createHmac('sha256', this.key).update(refreshToken).digest('base64url');
    const [isStolen] = await sql('select from stand_in.refresh_tokens where digest = $1 and is_used', [
      digestOf(next),
    ]);
    if (!isStolen) return this.start(sql, { id, email }, signIn, sessionId, next);
    await this.end(sql, { sub: id, session_id: sessionId }, 'this');
    return undefined;
  }

  /** Ends the session that is asking, or all other sessions of its account. They can't be renewed any more. */
  async end(
    sql: Sql,
    { sub, session_id }: Pick<Claims, 'sub' | 'session_id'>,
    which: 'this' | 'others',
  ): Promise<void> {
    await sql('delete from auth.sessions where user_id = $1 and (id = $2) = $3', [
      sub,
      session_id,
      which === 'this',
    ]);
    await sql(
      `delete from stand_in.refresh_tokens
       where user_id = $1 and (session_id = $2) = $3`,
      [sub, session_id, which === 'this'],
    );
  }

  /** The person who is asking, or undefined when the request has no token. An invalid token is refused. */
  async read(call: Call): Promise<Claims | undefined> {
    const token = call.headers.authorization?.replace(/^Bearer /i, '');
    if (!token || token === standInKey()) return undefined;
    const claims = await this.verify(token);
    const [account] = await this.database.asHost((sql) =>
      sql('select id from auth.users where id = $1', [claims.sub]),
    );
    if (!account) throw badToken('This account is gone.');
    return claims;
  }

  /** The person who is asking. A token outlives its session, so the session is looked up, too. */
  async require(call: Call): Promise<Claims> {
    const claims = await this.read(call);
    if (!claims) throw badToken('Sign in first.');
    const [session] = await this.database.asHost((sql) =>
      sql('select from auth.sessions where id = $1 and user_id = $2', [claims.session_id, claims.sub]),
    );
    if (!session) throw badToken('This session has ended.');
    return claims;
  }

  private async verify(token: string): Promise<Claims> {
    try {
      return (await jwtVerify<Claims>(token, this.key, { algorithms: ['HS256'] })).payload;
    } catch (error) {
      throw badToken(error instanceof errors.JWTExpired ? 'JWT expired' : 'Invalid JWT');
    }
  }
}

function badToken(text: string): Refusal {
  return new Refusal(401, { error_code: 'bad_jwt', msg: text, message: text, error: text });
}

/** The form in which a long secret is stored: enough to recognise it, but not to use it. */
export function digestOf(secret: string): string {
  return createHash('sha256').update(secret).digest('base64');
}
