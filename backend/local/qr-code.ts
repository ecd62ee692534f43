// One size and strength serve every text here: 41 by 41 squares, which carry two blocks of 68 bytes with 18
// check bytes each.
const size = 41;
const blockLength = 68;
const checkLength = 18;

/** How many bytes of text a code carries. */
export const qrCapacity = 2 * blockLength - 2;

type Grid = (boolean | undefined)[][];

/** The text as the address of a picture that phones can scan. */
export function qrCode(text: string): string {
  const grid: Grid = Array.from({ length: size }, () => Array(size).fill(undefined));
  drawFrame(grid);
  drawBits(grid, addChecks(toBlocks(text)));
  const squares = grid.flatMap((row, y) => row.flatMap((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : [])));
  const edge = size + 8;
  const picture =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-4 -4 ${edge} ${edge}" shape-rendering="crispEdges">` +
    `<path fill="#fff" d="M-4-4h${edge}v${edge}h-${edge}z"/><path d="${squares.join('')}"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}

/** The text after its kind (4 bits) and length (8 bits), filled up with the two bytes agreed for that. */
function toBlocks(text: string): number[][] {
  const bytes = [...Buffer.from(text)];
  if (bytes.length > qrCapacity) throw new RangeError(`A code carries at most ${qrCapacity} bytes.`);
  const digits = ['4', ...[bytes.length, ...bytes].map((byte) => byte.toString(16).padStart(2, '0')), '0'];
  const filled = [...Buffer.from(digits.join(''), 'hex')];
  for (let fill = 0xec; filled.length < 2 * blockLength; fill ^= 0xec ^ 0x11) filled.push(fill);
  return [filled.slice(0, blockLength), filled.slice(blockLength)];
}

/** The bytes in the order they are drawn: the blocks take turns, then their check bytes do. */
function addChecks(blocks: number[][]): number[] {
  const checks = blocks.map(checkBytes);
  const inTurns = (rows: number[][], length: number) =>
    Array.from({ length }, (_, at) => rows.map((row) => row[at] ?? 0)).flat();
  return [...inTurns(blocks, blockLength), ...inTurns(checks, checkLength)];
}

/** Reed-Solomon: the remainder of the block divided by (x - 1)(x - 2)(x - 4)… over the field of bytes. */
function checkBytes(block: number[]): number[] {
  let divisor = [1];
  for (let count = 0, root = 1; count < checkLength; count++, root = multiply(root, 2)) {
    const shifted = [...divisor, 0];
    divisor = shifted.map((factor, at) => factor ^ multiply(divisor[at - 1] ?? 0, root));
  }
  const rest = [...block, ...Array<number>(checkLength).fill(0)];
  for (let at = 0; at < block.length; at++) {
    const lead = rest[at] ?? 0;
    divisor.forEach((factor, offset) => {
      rest[at + offset] = (rest[at + offset] ?? 0) ^ multiply(factor, lead);
    });
  }
  return rest.slice(block.length);
}

function multiply(a: number, b: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ (product & 0x80 ? 0x11d : 0);
    if ((b >> bit) & 1) product ^= a;
  }
  return product;
}

function drawFrame(grid: Grid): void {
  const set = (x: number, y: number, dark: boolean) => {
    const row = grid[y];
    if (row && x >= 0 && x < size) row[x] = dark;
  };
  for (let at = 0; at < size; at++) {
    set(at, 6, at % 2 === 0);
    set(6, at, at % 2 === 0);
  }
  const drawRings = (centreX: number, centreY: number, reach: number, light: number[]) => {
    for (let y = -reach; y <= reach; y++) {
      for (let x = -reach; x <= reach; x++) {
        set(centreX + x, centreY + y, !light.includes(Math.max(Math.abs(x), Math.abs(y))));
      }
    }
  };
  drawRings(3, 3, 4, [2, 4]);
  drawRings(size - 4, 3, 4, [2, 4]);
  drawRings(3, size - 4, 4, [2, 4]);
  drawRings(size - 7, size - 7, 2, [1]);

  // Tells readers the strength and the mask, twice.
  const format = [...'001000111110111'].map((bit) => bit === '1');
  format.forEach((dark, at) => {
    if (at < 8) {
      set(8, at < 6 ? at : at + 1, dark);
      set(size - 1 - at, 8, dark);
    } else {
      set(at === 8 ? 7 : 14 - at, 8, dark);
      set(8, size - 15 + at, dark);
    }
  });
  set(8, size - 8, true);
}

/** Fills what the frame leaves free, in columns of two from the right, up and down by turns. */
function drawBits(grid: Grid, bytes: number[]): void {
  let next = 0;
  let upward = true;
  for (let right = size - 1; right > 0; right -= right === 8 ? 3 : 2) {
    for (let step = 0; step < size; step++) {
      const y = upward ? size - 1 - step : step;
      const row = grid[y] ?? [];
      for (const x of [right, right - 1]) {
        if (row[x] !== undefined) continue;
        const bit = ((bytes[next >> 3] ?? 0) >> (7 - (next & 7))) & 1;
        row[x] = (bit === 1) !== ((x + y) % 2 === 0);
        next++;
      }
    }
    upward = !upward;
  }
}
