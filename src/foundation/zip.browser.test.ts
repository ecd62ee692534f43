import { expect, test, vi } from 'vitest';
import { buildStoredZip, readZip } from './zip.ts';

/** An archive with one file of zeros, compressed to about a thousandth. */
async function archiveOfZeros(length: number): Promise<Uint8Array<ArrayBuffer>> {
  const packed = new Blob([new Uint8Array(length)])
    .stream()
    .pipeThrough(new CompressionStream('deflate-raw'));
  const archive = buildStoredZip([
    { name: 'a', data: new Uint8Array(await new Response(packed).arrayBuffer()) },
  ]);
  const view = new DataView(archive.buffer);
  // Marks the file as compressed in both headers.
  for (const place of [8, view.getUint32(archive.length - 6, true) + 10]) view.setUint16(place, 8, true);
  return archive;
}

test('an archive that is too large is refused before all of it is expanded', async () => {
  const archive = await archiveOfZeros(2 ** 26);
  let packedBytes = 0;
  const { DecompressionStream: Real } = globalThis;
  vi.stubGlobal('DecompressionStream', function decompress(format: CompressionFormat) {
    const { readable, writable } = new Real(format);
    const counted = new TransformStream<BufferSource, BufferSource>({
      transform(piece, next) {
        packedBytes += piece.byteLength;
        next.enqueue(piece);
      },
    });
    counted.readable.pipeTo(writable).catch(() => {});
    return { readable, writable: counted.writable };
  });
  await expect(readZip(archive, 2 ** 20)).rejects.toThrow('unpacks to more');
  vi.unstubAllGlobals();
  expect(packedBytes).toBeGreaterThan(0);
  expect(packedBytes).toBeLessThan(archive.length / 2);
});
