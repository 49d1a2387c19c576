/*
 * Reads from an ELF file its width, its architecture, whether it is a program or a library, and
 * which libraries it asks for. The first bytes give word size and byte order, on which the later
 * reads depend. The header then leads to the table of segments, the dynamic segment to its
 * entries, and these to the names. `FileParts` does the reading and rejects places outside the
 * file.
 */
import type { FileParts } from "./file-parts.ts";
import type { ProgramHeaders } from "./program-headers.ts";

const architectures = new Map([
  [3, "x86"], [8, "mips"], [20, "ppc"], [21, "ppc64"], [22, "s390x"], [40, "arm"], [62, "x64"], [183, "arm64"], [243, "riscv"], [258, "loongarch"],
]);
const loadedSegment = 1;
const dynamicSegment = 2;
const interpreterSegment = 3;
const neededLibrary = 1;
const nameTable = 5;
const largestTable = 1_000_000;
const mostLibraries = 1000;

/** Reads the headers of a program for Linux, and the list of libraries that it needs. */
export async function readElfHeaders(file: FileParts): Promise<ProgramHeaders> {
  // Byte 4 tells the width, 2 meaning 64 bits, and byte 5 the byte order, 2 meaning big-endian.
  const [, , , , width, order] = await file.at(0, 16);
  const isWide = width === 2;
  const header = await file.at(0, isWide ? 64 : 52);
  const short = (bytes: Buffer, place: number) => (order === 2 ? bytes.readUInt16BE(place) : bytes.readUInt16LE(place));
  const long = (bytes: Buffer, place: number) => (order === 2 ? bytes.readUInt32BE(place) : bytes.readUInt32LE(place));
  // Addresses, places and sizes take 4 or 8 bytes, depending on the width. As a Number, a value
  // above 2 ** 53 is rounded.
  const word = (bytes: Buffer, place: number) => {
    if (!isWide) return long(bytes, place);
    return Number(order === 2 ? bytes.readBigUInt64BE(place) : bytes.readBigUInt64LE(place));
  };

  const [segmentSize, segmentCount] = isWide ? [short(header, 54), short(header, 56)] : [short(header, 42), short(header, 44)];
  // Size and count have 16 bits each, so their product can pass 4 billion; `file.at` refuses
  // anything above `longestPart` before it allocates.
  const table = await file.at(word(header, isWide ? 32 : 28), segmentSize * segmentCount);
  const segments = Array.from({ length: segmentCount }, (_, index) => {
    // Where a segment's entry holds its place in the file, its address in memory and its size in
    // the file.
    const [place, address, size] = isWide ? [8, 16, 32] : [4, 8, 16];
    const segment = table.subarray(segmentSize * index);
    return { type: long(segment, 0), place: word(segment, place), address: word(segment, address), size: word(segment, size) };
  });

  const readLibraries = async () => {
    const list = segments.find(({ type }) => type === dynamicSegment);
    // A statically linked program usually has no dynamic segment, and so no libraries to name.
    if (!list || list.size === 0) return [];
    if (list.size > largestTable) throw new RangeError("An address leads nowhere.");
    const rows = await file.at(list.place, list.size);
    const wordSize = isWide ? 8 : 4;
    const entries: { tag: number; value: number }[] = [];
    // Ends before an incomplete row: of 40 bytes in a wide file, two rows of 16 are read and the
    // last 8 ignored.
    for (let row = 0; row + 2 * wordSize <= rows.length; row += 2 * wordSize) {
      entries.push({ tag: word(rows, row), value: word(rows, row + wordSize) });
    }
    const address = entries.find(({ tag }) => tag === nameTable)?.value ?? 0;
    const holder = segments.find((segment) => segment.type === loadedSegment && address >= segment.address && address < segment.address + segment.size);
    if (!holder) return [];
    // The table of names is given by its address in memory, but the file is read by place. Address
    // 0x400500, in a segment with address 0x400000 and place 0x1000, leads to 0x1500.
    const names = address - holder.address + holder.place;
    const needed = entries.filter(({ tag }) => tag === neededLibrary).slice(0, mostLibraries);
    return Promise.all(needed.map(({ value }) => file.nameAt(names + value)));
  };

  const machine = short(header, 18);
  // Type 2 is a program with a fixed address. Position-independent programs share their type with
  // libraries, so the request for an interpreter tells them apart.
  const isProgram = short(header, 16) === 2 || segments.some(({ type }) => type === interpreterSegment);
  return {
    format: isWide ? "ELF64" : "ELF32",
    architecture: architectures.get(machine) ?? `machine ${machine}`,
    subsystem: isProgram ? "Linux Program" : "Linux Library",
    importedLibraries: await readLibraries(),
    isManaged: false,
  };
}
