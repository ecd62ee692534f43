import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateRawSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { buildStoredZip, isZip, readZip } from './zip.ts';

const bytes = (text: string) => new TextEncoder().encode(text);
const files = [
  { name: 'notes/Über/a.txt', data: bytes('abc') },
  { name: 'empty', data: bytes('') },
  { name: 'long.csv', data: bytes('1,2,3\r\n'.repeat(5_000)) },
];

test('the archive has the fields and offsets that the format requires', () => {
  const archive = buildStoredZip([{ name: 'a.txt', data: bytes('abc') }], new Date(2026, 10, 15, 13, 45, 31));
  const view = new DataView(archive.buffer);
  expect(archive.length).toBe(38 + 51 + 22);
  for (const header of [0, 38 + 2]) {
    expect(view.getUint16(header + 6, true)).toBe(0x0800);
    expect([view.getUint16(header + 10, true), view.getUint16(header + 12, true)]).toEqual([0x6daf, 0x5d6f]);
    expect(view.getUint32(header + 14, true)).toBe(0x352441c2);
  }
  const end = 38 + 51;
  expect([view.getUint32(end + 12, true), view.getUint32(end + 16, true)]).toEqual([51, 38]);
  expect(buildStoredZip([])).toHaveLength(22);
});

const hasUnzip = spawnSync('unzip', ['-v']).status === 0;

test.runIf(hasUnzip)('the unzip tool of the system can extract the files', () => {
  const folder = mkdtempSync(join(tmpdir(), 'zip-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'all.zip'), buildStoredZip(files, new Date(1970, 0, 1)));
  const unzip = spawnSync('unzip', ['all.zip'], { cwd: folder, encoding: 'utf8' });
  expect([unzip.status, unzip.stderr]).toEqual([0, '']);
  for (const { name, data } of files) {
    expect(new Uint8Array(readFileSync(join(folder, name)))).toEqual(data);
  }
});

/** An archive with one file, made by another tool: compressed, with extra fields and a comment. */
const packed =
  'UEsDBBQAAAAIAAAAIVwTBJ78CwAAABMAAAAHAAYAby9hLnR4dJmZAgBhYivJV0jJ11EoQaIAUEsBAhQDFAAAAAgAAAAhXBMEnvwLAAAAEwAAAAcABgAAAAAAAAAAAIABAAAAAG8vYS50eHSZmQIAYWJQSwUGAAAAAAEAAQA7AAAANgAAAAsAcGFja2VkIGFuZXc=';

test('archives from other tools can be read, too', async () => {
  const archive = Uint8Array.from(atob(packed), (letter) => letter.charCodeAt(0));
  expect(await readZip(archive)).toEqual([{ name: 'o/a.txt', data: bytes('to do, to do, to do') }]);
});

test('an archive that expands to much more than its size is refused', async () => {
  const archive = buildStoredZip([
    { name: 'a', data: new Uint8Array(deflateRawSync(new Uint8Array(2 ** 24))) },
  ]);
  const view = new DataView(archive.buffer);
  // Marks the file as compressed in both headers.
  for (const place of [8, view.getUint32(archive.length - 6, true) + 10]) view.setUint16(place, 8, true);
  await expect(readZip(archive, 2 ** 20)).rejects.toThrow('unpacks to more');

  // An archive that lists the same bytes several times is refused, too.
  const small = buildStoredZip([{ name: 'a', data: new Uint8Array(2 ** 17) }]);
  const [start, end] = [new DataView(small.buffer).getUint32(small.length - 6, true), small.length - 22];
  const again = Array.from({ length: 40 }, () => small.subarray(start, end));
  const repeated = new Uint8Array(
    await new Blob([small.subarray(0, end), ...again, small.subarray(end)]).arrayBuffer(),
  );
  new DataView(repeated.buffer).setUint16(repeated.length - 12, 41, true);
  await expect(readZip(repeated, 2 ** 20)).rejects.toThrow('unpacks to more');
});

test('a broken archive is refused', async () => {
  const archive = buildStoredZip(files);
  expect(isZip(archive)).toBe(true);
  expect(await readZip(archive)).toEqual(files);
  archive[30 + 'notes/Über/a.txt'.length + 1] = 0;
  await expect(readZip(archive)).rejects.toThrow('broken');
  await expect(readZip(archive.slice(0, -30))).rejects.toThrow();
});
