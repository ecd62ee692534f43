/*
 * Shows a form for an email address and, when it is sent, finds or makes that account, starts a
 * session and redirects with the tokens. The form posts to the address it came from, so both steps
 * share one path. The address to return to travels through the form as a hidden field.
 */
import { confirmEmail } from './auth.ts';
import type { Database } from './database.ts';
import { Refusal, type Routes } from './exchange.ts';
import { isOnThisMachine } from './loopback.ts';
import { escapeText, page } from './page.ts';
import type { Account, Sessions } from './sessions.ts';

/** Simulates signing in with Google: a page asks which account it should be. */
export function googleRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'GET /auth/v1/authorize': (call) => {
      const back = returnAddress(call.query.get('redirect_to'));
      return page(
        'Sign in with Google',
        `<p>On this machine any address will do.</p>
<form method="post">
  <input type="hidden" name="redirect_to" value="${escapeText(back)}">
  <input type="email" name="email" aria-label="Email" placeholder="Email" required autofocus
    value="${escapeText(call.query.get('login_hint') ?? '')}">
  <button>Continue</button>
</form>`,
      );
    },

    'POST /auth/v1/authorize': (call) => {
      const form = new URLSearchParams(call.body.toString('utf8'));
      const email = (form.get('email') ?? '').trim().toLowerCase();
      // The hidden field comes back from the browser, where it can be changed, so it is checked
      // again.
      const back = returnAddress(form.get('redirect_to'));
      if (!email.includes('@')) throw new Refusal(400, { msg: 'That is not an email address' });
      return database.asHost(async (sql) => {
        // The update changes nothing, but makes `returning` give the row of an existing account
        // too; `do nothing` would give none.
        const [account] = await sql<Account>(
          `insert into auth.users (email) values ($1)
           on conflict (email) do update set email = excluded.email returning id, email`,
          [email],
        );
        if (!account) throw new Error('The account was not made.');
        await confirmEmail(sql, account, false);
        await sql(
          "insert into auth.identities (user_id, provider) values ($1, 'google') on conflict do nothing",
          [account.id],
        );
        // `signedInAt` is in seconds, whereas `Date.now()` gives milliseconds.
        const signIn = { aal: 'aal1', method: 'google', signedInAt: Date.now() / 1000 } as const;
        const session = await sessions.start(sql, account, signIn);
        const tokens = new URLSearchParams();
        for (const name of ['access_token', 'refresh_token', 'expires_in', 'expires_at'] as const) {
          tokens.set(name, String(session[name]));
        }
        // Browsers don't send the part after "#" to a server, so only the page itself reads the
        // tokens. 303 turns the POST into a GET.
        return { status: 303, headers: { location: `${back}#${tokens}` } };
      });
    },
  };
}

/** The page to return to. Tokens are only sent to pages of this machine. */
function returnAddress(text: string | null): string {
  const address = URL.canParse(text ?? '') ? new URL(text ?? '') : undefined;
  if (!address || !/^https?:$/.test(address.protocol) || !isOnThisMachine(address.hostname)) {
    throw new Refusal(400, { msg: 'The address to return to is not on this machine.' });
  }
  // Any fragment is dropped, because the caller appends its own: `/a#b` becomes `/a`, then
  // `/a#access_token=...`.
  address.hash = '';
  return address.href;
}
