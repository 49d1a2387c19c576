import { databasePageSize } from "./page-file.ts";

/** A row as it lies in the file: its number, and its values in the order of the columns. */
export interface DamagedRow {
  number: number;
  values: (string | number | Uint8Array | null)[];
}

/** What is left of a database. */
export interface DamagedPages {
  count: number;
  /** They may hold something else than what was stored. */
  lost: ReadonlySet<number>;
  /** Good until another one is asked for. */
  get(number: number): Buffer | undefined;
}

export interface DamagedTables {
  /** Where each table begins. */
  roots: Map<string, number>;
  /** The rows of each table that its own pages lead to. */
  rows: Map<string, DamagedRow[]>;
  /** The tables of which something is missing. */
  incomplete: Set<string>;
  /** Rows on pages that no table leads to any more. */
  strays: DamagedRow[];
}

const leafPage = 0x0d;
const innerPage = 0x05;
const schemaTable = "sqlite_schema";

/**
 * Reads what is left of a database that its own library refuses. `knownRoots` are the first pages of its tables, for the
 * case that the list of them is damaged.
 */
export function readDamagedTables(source: DamagedPages, knownRoots: ReadonlyMap<string, number>): DamagedTables {
  const pages = new Pages(source);
  const found: DamagedTables = { roots: new Map(knownRoots), rows: new Map(), incomplete: new Set(), strays: [] };
  const visited = pages.free;
  const readTable = (name: string, root: number) => {
    const rows: DamagedRow[] = [];
    const lostBefore = pages.lostRead;
    if (!readTree(pages, root, visited, rows) || pages.lostRead > lostBefore) found.incomplete.add(name);
    found.rows.set(name, rows);
  };
  readTable(schemaTable, 1);
  for (const { values: [type, name, , root] } of found.rows.get(schemaTable) ?? []) {
    if (type === "table" && typeof root === "number" && root > 1) found.roots.set(String(name), root);
  }
  for (const [name, root] of found.roots) readTable(name, root);
  if (found.incomplete.size > 0 || found.roots.size === 0) {
    for (let page = 2; page <= pages.count; page += 1) {
      if (!visited.has(page) && pages.get(page)?.[0] === leafPage) readTree(pages, page, visited, found.strays);
    }
  }
  return found;
}

/** False when a part of the tree can't be read. */
function readTree(pages: Pages, number: number, visited: Set<number>, rows: DamagedRow[]): boolean {
  const page = pages.get(number);
  if (!page || visited.has(number)) return false;
  visited.add(number);
  const start = number === 1 ? 100 : 0;
  const kind = page[start];
  if (kind !== leafPage && kind !== innerPage) return false;
  const cellCount = page.readUInt16BE(start + 3);
  const firstCell = start + (kind === leafPage ? 8 : 12);
  let isWhole = firstCell + 2 * cellCount <= page.length;
  for (let index = 0; index < cellCount && firstCell + 2 * index + 2 <= page.length; index += 1) {
    const cell = page.readUInt16BE(firstCell + 2 * index);
    try {
      if (kind === leafPage) rows.push(readRow(pages, page, cell));
      else if (!readTree(pages, page.readUInt32BE(cell), visited, rows)) isWhole = false;
    } catch {
      isWhole = false;
    }
  }
  if (kind === innerPage && !readTree(pages, page.readUInt32BE(start + 8), visited, rows)) isWhole = false;
  return isWhole;
}

function readRow(pages: Pages, page: Buffer, cell: number): DamagedRow {
  const [size, afterSize] = readVarint(page, cell);
  const [number, start] = readVarint(page, afterSize);
  const record = readPayload(pages, page, start, size);
  const [headerSize, firstType] = readVarint(record, 0);
  if (headerSize > record.length) throw new RangeError("The row's header is damaged.");
  const values: DamagedRow["values"] = [];
  let place = headerSize;
  for (let next = firstType; next < headerSize; ) {
    const [type, after] = readVarint(record, next);
    const length = lengthOf(type);
    if (place + length > record.length) throw new RangeError("A value reaches beyond its row.");
    values.push(readValue(type, record.subarray(place, place + length)));
    place += length;
    next = after;
  }
  return { number, values };
}

/** A long row goes on in a chain of other pages. */
function readPayload(pages: Pages, page: Buffer, start: number, size: number): Buffer {
  const usable = page.length;
  const longest = usable - 35;
  if (size <= longest) return page.subarray(start, start + size);
  if (size > usable * pages.count) throw new RangeError("The row's length is damaged.");
  const least = Math.floor(((usable - 12) * 32) / 255) - 23;
  const fitting = least + ((size - least) % (usable - 4));
  const local = fitting <= longest ? fitting : least;
  const parts = [page.subarray(start, start + local)];
  let next = page.readUInt32BE(start + local);
  for (let left = size - local; left > 0; left -= usable - 4) {
    const more = pages.get(next);
    if (!more) throw new RangeError("The row's end is missing.");
    parts.push(more.subarray(4, 4 + Math.min(left, usable - 4)));
    next = more.readUInt32BE(0);
  }
  return Buffer.concat(parts);
}

function readVarint(bytes: Buffer, start: number): [value: number, end: number] {
  let value = 0n;
  for (let index = 0; index < 9; index += 1) {
    const byte = bytes.readUInt8(start + index);
    if (index === 8) return [Number(BigInt.asIntN(64, (value << 8n) | BigInt(byte))), start + 9];
    value = (value << 7n) | BigInt(byte & 0x7f);
    if (byte < 0x80) return [Number(value), start + index + 1];
  }
  return [Number(value), start + 9];
}

const numberLengths = [0, 1, 2, 3, 4, 6, 8, 8, 0, 0];

function lengthOf(type: number): number {
  const length = type >= 12 ? Math.floor((type - 12) / 2) : numberLengths[type];
  if (length === undefined) throw new RangeError("A value is of no known type.");
  return length;
}

function readValue(type: number, bytes: Buffer): DamagedRow["values"][number] {
  if (type === 0) return null;
  if (type === 7) return bytes.readDoubleBE();
  if (type === 8 || type === 9) return type - 8;
  if (type >= 12) return type % 2 === 1 ? bytes.toString("utf8") : new Uint8Array(bytes);
  return bytes.length > 6 ? Number(bytes.readBigInt64BE()) : bytes.readIntBE(0, bytes.length);
}

class Pages {
  readonly count: number;
  /** What was deleted may still stand on these. */
  readonly free = new Set<number>();
  /** How many that are lost were asked for. */
  lostRead = 0;
  readonly #source: DamagedPages;

  constructor(source: DamagedPages) {
    this.#source = source;
    this.count = source.count;
    this.#findFreePages();
  }

  get(number: number): Buffer | undefined {
    if (this.#source.lost.has(number)) this.lostRead += 1;
    const page = this.#source.get(number);
    return page && Buffer.from(page);
  }

  #findFreePages(): void {
    let trunk = this.get(1)?.readUInt32BE(32) ?? 0;
    for (let page = this.get(trunk); page && !this.free.has(trunk); page = this.get(trunk)) {
      this.free.add(trunk);
      const listed = Math.min(page.readUInt32BE(4), databasePageSize / 4 - 2);
      for (let index = 0; index < listed; index += 1) this.free.add(page.readUInt32BE(8 + 4 * index));
      trunk = page.readUInt32BE(0);
    }
  }
}
