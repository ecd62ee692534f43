/*
 * Builds the form on which a person names an account and picks permissions. The checkboxes share
 * the name "scope", so the form sends one value for each box left ticked, and "answer" tells which
 * button was pressed.
 */
import { googleScopeDescriptions } from '#plan/calendar/google-access.ts';
import type { Answer } from '../exchange.ts';
import { escapeText, page } from '../page.ts';

/** Asks for the person's Google account, and what Orvane may do there. Each permission can be left out. */
export function consentPage(scope: string, address: string): Answer {
  const permissions = scope.split(' ').map(
    (each) => `<p><label>
  <input type="checkbox" name="scope" value="${escapeText(each)}" checked>
  ${escapeText(googleScopeDescriptions[each] ?? each)}
</label></p>`,
  );
  // Cancel has formnovalidate because the required address would otherwise block it while empty.
  return page(
    'Orvane wants to use your Google account',
    `<p>On this machine any address will do.</p>
<form method="post">
  <p><input type="email" name="address" value="${escapeText(address)}" aria-label="Google account" placeholder="Email" required autofocus></p>
  ${permissions.join('\n  ')}
  <p><button name="answer" value="allow">Continue</button>
  <button name="answer" value="refuse" formnovalidate>Cancel</button></p>
</form>`,
  );
}
