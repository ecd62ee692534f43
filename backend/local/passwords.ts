import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

const digestBytes = 32;

/** The form in which a password is stored: its salt and its scrypt digest. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}.${(await digest(password, salt)).toString('base64')}`;
}

/**
 * Takes the place of a password that doesn't exist. No password fits it, and finding that out takes as long as for any
 * other.
 */
const impossibleHash = `${'A'.repeat(22)}==.${'A'.repeat(43)}=`;

export async function passwordFits(password: string, stored: string | null | undefined): Promise<boolean> {
  const [salt = '', expected = ''] = (stored || impossibleHash).split('.');
  return timingSafeEqual(
    await digest(password, Buffer.from(salt, 'base64')),
    Buffer.from(expected, 'base64'),
  );
}

function digest(password: string, salt: Buffer): Promise<Buffer> {
  return new Promise((done, fail) =>
    scrypt(password, salt, digestBytes, (error, key) => (error ? fail(error) : done(key))),
  );
}
