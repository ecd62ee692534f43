/** A file in an archive. Its name includes the folders, separated by "/". */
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
/** Marked as made on Unix. Otherwise some unzip tools misread letters outside ASCII. */
const madeBy = (3 << 8) | versionNeeded;
/** A regular file that its owner can write and everybody can read. */
const attributes = (0o100644 << 16) >>> 0;
/** The flag for names in UTF-8. */
const nameFlag = 0x0800;
const stored = 0;
const deflated = 8;

const mostEntries = 0xffff;
const mostBytes = 0xffffffff;
/**
 * By how many bytes the extracted files may exceed the size of the archive. Text can be compressed a lot, pictures
 * can't.
 */
const mostGained = 256 * 2 ** 20;

const crcTable = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

/** The checksum that archives use to detect damaged files. */
export function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crc >>> 8) ^ (crcTable[(crc ^ byte) & 0xff] ?? 0);
  return ~crc >>> 0;
}

/** A moment in the format of archives: local time of the device, in steps of two seconds, from 1980 on. */
function dosTime(moment: Date): { time: number; date: number } {
  const year = moment.getFullYear() - 1980;
  if (year < 0) return { time: 0, date: (1 << 5) | 1 };
  return {
    time: (moment.getHours() << 11) | (moment.getMinutes() << 5) | (moment.getSeconds() >> 1),
    date: ((year << 9) | ((moment.getMonth() + 1) << 5) | moment.getDate()) & 0xffff,
  };
}

/** Encodes numbers of two or four bytes, one after the other. */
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

/**
 * Creates an archive of uncompressed files that every unzip tool can open. Fails if the files are too large or too many
 * for the format.
 */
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
    // Fields that are in both the file's own header and its entry in the directory.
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
    // The fields for extra data, comments and disks stay empty.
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

/** The files of an archive would take up more memory than allowed. */
export class ArchiveTooLargeError extends Error {
  constructor() {
    super('That archive unpacks to more than can be read here.');
  }
}

/** A piece can expand to a thousand times its size, all at once. */
const pieceLength = 4096;

/** Decompresses a file. Stops with an error as soon as there are more than `most` bytes. */
async function inflate(data: Uint8Array<ArrayBuffer>, most: number): Promise<Uint8Array<ArrayBuffer>> {
  let at = 0;
  const packed = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(pieces) {
      pieces.enqueue(data.subarray(at, at + pieceLength));
      at += pieceLength;
      if (at >= data.length) pieces.close();
    },
  });
  const content = packed.pipeThrough(new DecompressionStream('deflate-raw'));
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

/** Whether the first two bytes are those of a zip archive. */
export function isZip([first, second]: Uint8Array): boolean {
  return first === 0x50 && second === 0x4b;
}

/**
 * Reads the files of an archive, also if it was made by another tool. Throws if the archive is damaged, or an
 * `ArchiveTooLargeError` if the extracted files exceed the size of the archive by more than `gained` bytes.
 */
export async function readZip(archive: Uint8Array<ArrayBuffer>, gained = mostGained): Promise<ZipEntry[]> {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.length);
  // A comment may follow the end record.
  let end = archive.length - endLength;
  while (end >= 0 && view.getUint32(end, true) !== endSignature) end--;
  const decoder = new TextDecoder();
  const entries: ZipEntry[] = [];
  // Several entries can refer to the same bytes, so the limit applies to the total of all extracted files.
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
