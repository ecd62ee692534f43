/*
 * Signs up with the backend of `standIn` and loses the answer to the confirmation, to check that
 * `confirmSignUp` falls back on the password. `Person` supplies the abstract members and only
 * records that `signedIn` was reached.
 */
import { expect, test } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { standIn } from '#kit/stand-in.ts';
import { Visitor } from '#kit/visitor.ts';
import { SignInWays } from './sign-in-ways.ts';

class Person extends SignInWays {
  readonly email = undefined;
  entered = false;

  async signedIn(): Promise<void> {
    this.entered = true;
  }
}

test('a code whose answer was lost is used up, but the password then signs in', async () => {
  // The constructor of `SignInWays` reads these settings, so they have to be there before `new
  // Person()`.
  Object.assign(buildConfig, { backendUrl: standIn.url, backendKey: standIn.key });
  const person = new Person();
  const email = 'lost@example.com';
  await person.signUp(email, 'orchard7lane');
  await expect(person.confirmSignUp(email, '000000', 'orchard7lane')).rejects.toThrow('Token has expired');

  const code = await new Visitor(standIn, email).readCode();
  standIn.faults.add({ fault: 'lost-answer', at: 'verify', times: 1 });
  await expect(person.confirmSignUp(email, code, 'orchard7lane')).rejects.toMatchObject({ offline: true });
  // The code is spent by now, so the password is tried. A wrong one fails with its own error, not
  // with that of the code.
  await expect(person.confirmSignUp(email, code, 'another1word')).rejects.toThrow(
    'Invalid login credentials',
  );
  expect(person.entered).toBe(false);
  await person.confirmSignUp(email, code, 'orchard7lane');
  expect(person.entered).toBe(true);
});
