import type { FileParts } from "./file-parts.ts";
import type { ProgramHeaders } from "./program-headers.ts";

const architectures = new Map([[0x14c, "x86"], [0x8664, "x64"], [0xaa64, "arm64"], [0x1c0, "arm"], [0x1c4, "arm"]]);
const subsystems = new Map([
  [1, "Native"], [2, "Windows GUI"], [3, "Windows Console"], [9, "Windows CE"], [10, "EFI"], [11, "EFI"], [12, "EFI"], [13, "EFI"],
]);
const sectionSize = 40;
const mostLibraries = 1000;
/** Places in the list of tables. */
const imports = 1;
const delayedImports = 13;
const managedCode = 14;

/** Reads the headers of a program for Windows, and the tables of what it imports. */
export async function readPeHeaders(file: FileParts): Promise<ProgramHeaders> {
  const headers = (await file.at(0x3c, 4)).readUInt32LE();
  const common = await file.at(headers, 24);
  if (common.toString("latin1", 0, 4) !== "PE\0\0") throw new Error("This program is for DOS or a very old Windows.");
  const optionalSize = common.readUInt16LE(20);
  const optional = await file.at(headers + 24, optionalSize);
  const isWide = optional.readUInt16LE(0) === 0x20b;
  const tables = optional.subarray(isWide ? 112 : 96);
  const tableAt = (place: number) => (tables.length >= 8 * place + 8 ? tables.readUInt32LE(8 * place) : 0);

  const sections = await file.at(headers + 24 + optionalSize, sectionSize * common.readUInt16LE(6));
  /** Where in the file stands what is loaded to this address. */
  const placeOf = (address: number) => {
    for (let start = 0; start < sections.length; start += sectionSize) {
      const [loadedSize = 0, loadedAt = 0, size = 0, place = 0] = [8, 12, 16, 20].map((field) => sections.readUInt32LE(start + field));
      if (address >= loadedAt && address < loadedAt + Math.max(loadedSize, size)) return address - loadedAt + place;
    }
    throw new RangeError("An address leads nowhere.");
  };
  const readImports = async (table: number, rowSize: number, nameField: number) => {
    const names: string[] = [];
    for (let row = table && placeOf(table); row && names.length < mostLibraries; row += rowSize) {
      const name = (await file.at(row, rowSize)).readUInt32LE(nameField);
      if (!name) break;
      names.push(await file.nameAt(placeOf(name)));
    }
    return names;
  };

  const machine = common.readUInt16LE(4);
  const subsystem = optional.readUInt16LE(68);
  return {
    format: isWide ? "PE32+" : "PE32",
    architecture: architectures.get(machine) ?? `machine 0x${machine.toString(16)}`,
    subsystem: subsystems.get(subsystem) ?? `subsystem ${subsystem}`,
    importedLibraries: [...await readImports(tableAt(imports), 20, 12), ...await readImports(tableAt(delayedImports), 32, 4)],
    isManaged: tableAt(managedCode) > 0,
  };
}
