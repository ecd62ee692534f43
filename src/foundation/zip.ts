/** A file in an archive; its name holds the folders that it lies in. */
export interface ZipEntry {
  readonly name: string;
  readonly data: Uint8Array<ArrayBuffer>;
}

const localSignature = 0x04034b50;
const centralSignature = 0x02014b50;
const endSignature = 0x06054b50;
const localLength = 30;
const centralLength = 46;
const endLength = 22;

const versionNeeded = 20;
/** Made as Unix does it: of other archives, some unzip tools misread the letters outside ASCII. */
const madeBy = (3 << 8) | versionNeeded;
/** A plain file that its owner can write and everybody read. */
const attributes = (0o100644 << 16) >>> 0;
/** Names are in UTF-8. */
const nameFlag = 0x0800;
const stored = 0;
const deflated = 8;

const mostEntries = 0xffff;
const mostBytes = 0xffffffff;
/** By how much the files of an archive may be longer than the archive: texts shrink in it, pictures do not. */
const mostGained = 256 * 2 ** 20;

const crcTable = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

/** The checksum by which an archive tells whether a file is whole. */
export function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crc >>> 8) ^ (crcTable[(crc ^ byte) & 0xff] ?? 0);
  return ~crc >>> 0;
}

/** A moment as archives write it: in the device's time, by steps of two seconds, and from 1980 on. */
function dosTime(moment: Date): { time: number; date: number } {
  const year = moment.getFullYear() - 1980;
  if (year < 0) return { time: 0, date: (1 << 5) | 1 };
  return {
    time: (moment.getHours() << 11) | (moment.getMinutes() << 5) | (moment.getSeconds() >> 1),
    date: ((year << 9) | ((moment.getMonth() + 1) << 5) | moment.getDate()) & 0xffff,
  };
}

/** Writes numbers of two and four bytes one after the other. */
function record(length: number, ...fields: readonly (readonly [width: 2 | 4, value: number])[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(length));
  let at = 0;
  for (const [width, value] of fields) {
    if (width === 2) view.setUint16(at, value, true);
    else view.setUint32(at, value, true);
    at += width;
  }
  return new Uint8Array(view.buffer);
}

/** An archive of files as they are, which every unzip tool opens. It fails when they are more than the format can hold. */
export function buildStoredZip(
  entries: readonly ZipEntry[],
  moment: Date = new Date(),
): Uint8Array<ArrayBuffer> {
  const { time, date } = dosTime(moment);
  const encoder = new TextEncoder();
  const files: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  let directoryLength = 0;
  for (const { name, data } of entries) {
    const path = encoder.encode(name);
    // What the header of the file and its place in the directory both say.
    const facts = [
      [2, versionNeeded],
      [2, nameFlag],
      [2, stored],
      [2, time],
      [2, date],
      [4, crc32(data)],
      [4, data.length],
      [4, data.length],
      [2, path.length],
    ] as const;
    files.push(record(localLength, [4, localSignature], ...facts), path, data);
    // Of extra fields, comments and disks there is nothing to say.
    const rest = [
      [4, 0],
      [4, 0],
      [4, attributes],
      [4, offset],
    ] as const;
    directory.push(record(centralLength, [4, centralSignature], [2, madeBy], ...facts, ...rest), path);
    offset += localLength + path.length + data.length;
    directoryLength += centralLength + path.length;
  }
  if (entries.length > mostEntries || offset + directoryLength > mostBytes) {
    throw new RangeError('This is too much for one archive.');
  }
  const end = record(
    endLength,
    [4, endSignature],
    [2, 0],
    [2, 0],
    [2, entries.length],
    [2, entries.length],
    [4, directoryLength],
    [4, offset],
  );
  const archive = new Uint8Array(offset + directoryLength + endLength);
  let at = 0;
  for (const part of [...files, ...directory, end]) {
    archive.set(part, at);
    at += part.length;
  }
  return archive;
}

/** Says that an archive unpacks to more than there may be room for. */
export class ArchiveTooLargeError extends Error {
  constructor() {
    super('That archive unpacks to more than can be read here.');
  }
}

/** Unpacks a file; it stops as soon as that comes to more than `most` bytes. */
async function inflate(data: Uint8Array<ArrayBuffer>, most: number): Promise<Uint8Array<ArrayBuffer>> {
  const content = new Blob([data]).stream().pipeThrough(new DecompressionStream('deflate-raw'));
  const reader = content.getReader();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    length += next.value.length;
    if (length > most) {
      void reader.cancel().catch(() => {});
      throw new ArchiveTooLargeError();
    }
    parts.push(next.value);
  }
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

/** Whether bytes begin as an archive does. */
export function isZip([first, second]: Uint8Array): boolean {
  return first === 0x50 && second === 0x4b;
}

/**
 * The files of an archive, also of one that another tool has packed anew. It fails when the archive is broken, and with an
 * `ArchiveTooLargeError` when its files come to more than
 * `gained` bytes beyond its own.
 */
export async function readZip(archive: Uint8Array<ArrayBuffer>, gained = mostGained): Promise<ZipEntry[]> {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.length);
  // A comment may follow the end record.
  let end = archive.length - endLength;
  while (end >= 0 && view.getUint32(end, true) !== endSignature) end--;
  const decoder = new TextDecoder();
  const entries: ZipEntry[] = [];
  // Several entries can stand for the same bytes: what counts is all that comes out.
  let left = archive.length + gained;
  let at = view.getUint32(end + 16, true);
  for (let count = view.getUint16(end + 10, true); count > 0; count--) {
    if (view.getUint32(at, true) !== centralSignature) throw new Error('The archive is broken.');
    const [method, crc, length] = [
      view.getUint16(at + 10, true),
      view.getUint32(at + 16, true),
      view.getUint32(at + 20, true),
    ];
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map((field) =>
      view.getUint16(at + field, true),
    ) as [number, number, number];
    const name = decoder.decode(archive.subarray(at + centralLength, at + centralLength + nameLength));
    const local = view.getUint32(at + 42, true);
    const start = local + localLength + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    const packed = archive.subarray(start, start + length);
    const data = method === deflated ? await inflate(packed, left) : packed;
    left -= data.length;
    if (left < 0) throw new ArchiveTooLargeError();
    if (crc32(data) !== crc) throw new Error(`${name} is broken.`);
    entries.push({ name, data });
    at += centralLength + nameLength + extraLength + commentLength;
  }
  return entries;
}
