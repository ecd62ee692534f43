/**
 * The public key that pages send to the stand-in. It has the form of a hosted backend's key and is not secret: without
 * a signed-in session, it gives access to nothing.
 */
export function standInKey(): string {
  const part = (value: string) => Buffer.from(value).toString('base64url');
  return [
    part(JSON.stringify({ alg: 'none', typ: 'JWT' })),
    part(JSON.stringify({ iss: 'orvane-stand-in', role: 'anon' })),
    part('on this machine only'),
  ].join('.');
}
