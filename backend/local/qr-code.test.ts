import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { qrCapacity, qrCode } from './qr-code.ts';

test('draws the picture that scanners were seen to read', () => {
  const digest = createHash('sha256')
    .update(qrCode('otpauth://totp/Orvane?secret=JBSWY3DPEHPK3PXP'))
    .digest('hex');
  expect(digest).toBe('4d3311563c1cc39dfeca961fee4ba850e79f3eee641970290a6242d90ab4cd7f');
  expect(() => qrCode('x'.repeat(qrCapacity + 1))).toThrow(RangeError);
});
