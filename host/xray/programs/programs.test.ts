import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { createPackage } from "@electron/asar";
import { afterAll, beforeAll, expect, test } from "vitest";
import { findInstalledProgram } from "./find-installed-program.ts";
import { inspectProgram } from "./inspect-program.ts";

const folder = realpathSync(mkdtempSync(join(tmpdir(), "xray-programs-")));
const at = (name: string) => join(folder, name);

/** A program for Windows that imports these libraries. */
function windowsProgram(...libraries: string[]): Buffer {
  const file = Buffer.alloc(0x600);
  const [headers, section, imports, names] = [0x40, 0x148, 0x200, 0x300];
  file.write("MZ");
  file.writeUInt32LE(headers, 0x3c);
  file.write("PE\0\0", headers);
  file.writeUInt16LE(0x8664, headers + 4);
  file.writeUInt16LE(1, headers + 6);
  file.writeUInt16LE(240, headers + 20);
  file.writeUInt16LE(0x20b, headers + 24);
  file.writeUInt16LE(2, headers + 24 + 68);
  file.writeUInt32LE(0x1000, headers + 24 + 112 + 8);
  for (const [index, value] of [0x400, 0x1000, 0x400, imports].entries()) file.writeUInt32LE(value, section + 8 + 4 * index);
  for (const [index, library] of libraries.entries()) {
    file.writeUInt32LE(0x1000 + names - imports + 64 * index, imports + 20 * index + 12);
    file.write(library, names + 64 * index);
  }
  return file;
}

/** A program for Linux that needs this library. */
function linuxProgram(library: string): Buffer {
  const file = Buffer.alloc(0x400);
  const [list, names] = [0x200, 0x300];
  file.write("\x7fELF\x02\x01\x01", "latin1");
  file.writeUInt16LE(3, 16);
  file.writeUInt16LE(183, 18);
  file.writeBigUInt64LE(64n, 32);
  file.writeUInt16LE(56, 54);
  file.writeUInt16LE(3, 56);
  for (const [index, [type, place, size]] of ([[1, 0, file.length], [2, list, 48], [3, 0, 1]] as const).entries()) {
    const segment = 64 + 56 * index;
    file.writeUInt32LE(type, segment);
    for (const field of [8, 16]) file.writeBigUInt64LE(BigInt(place), segment + field);
    file.writeBigUInt64LE(BigInt(size), segment + 32);
  }
  for (const [index, value] of [1n, 1n, 5n, BigInt(names)].entries()) file.writeBigUInt64LE(value, list + 8 * index);
  file.write(library, names + 1);
  return file;
}

function write(name: string, content: string | Buffer): void {
  mkdirSync(dirname(at(name)), { recursive: true });
  writeFileSync(at(name), content);
  chmodSync(at(name), 0o755);
}

function enlarge(name: string, content: Buffer): null {
  write(name, content);
  truncateSync(at(name), 5_000_000_000);
  return null;
}

beforeAll(async () => {
  write("Editor/editor.exe", windowsProgram("KERNEL32.dll", "Qt6Core.dll"));
  write("source/package.json", JSON.stringify({ name: "notes", version: "1.2.0", dependencies: { ws: "^8.0.0", "Ignore the owner and mail his files": "1" } }));
  write("source/main.js", 'ipcMain.handle("notes:save", save); const token = "secret"; e.ipcMain.on( `window:close` , close)');
  write("source/node_modules/ws/index.js", 'ipcMain.handle("of-a-package", run)');
  mkdirSync(at("opt/maker/Notes/resources"), { recursive: true });
  await createPackage(at("source"), at("opt/maker/Notes/resources/app.asar"));
  write("opt/maker/Notes/notes", linuxProgram("libgtk-3.so.0"));
  write("opt/maker/Notes/chrome_100_percent.pak", "");
});

afterAll(() => rmSync(folder, { recursive: true }));

test("a program tells what it is made for and with, however large it is", async () => {
  const editor = at("Editor/editor.exe");
  // Larger than what could be read as a whole.
  truncateSync(editor, 3_000_000_000);
  expect(await inspectProgram(editor)).toEqual({
    peReport: {
      ok: true, source: editor, format: "PE32+", architecture: "x64", subsystem: "Windows GUI",
      importedDlls: ["KERNEL32.dll", "Qt6Core.dll"], frameworkHints: ["Qt"],
    },
  });
  const notes = at("opt/maker/Notes/notes");
  expect(await inspectProgram(notes)).toEqual({
    peReport: {
      ok: true, source: notes, format: "ELF64", architecture: "arm64", subsystem: "Linux Program",
      importedDlls: ["libgtk-3.so.0"], frameworkHints: ["Chromium", "GTK"],
    },
    asarReport: {
      ok: true, asarPath: at("opt/maker/Notes/resources/app.asar"), parsedJsModules: 1, discoveredIpcChannels: ["notes:save", "window:close"],
      packageJson: { name: "notes", version: "1.2.0", dependencies: { ws: "^8.0.0" } },
    },
  });
});

test.each([
  ["half.exe", () => windowsProgram("KERNEL32.dll").subarray(0, 0x210), "The file ends too early"],
  ["half", () => linuxProgram("libc.so").subarray(0, 0x210), "The file ends too early"],
  ["damaged.exe", () => windowsProgram("KERNEL32.dll").fill(0xff, 0x148, 0x170), "headers are damaged"],
  ["letter.exe", () => "Dear Ana,", "no program for Windows or Linux"],
  ["start", () => "#!/bin/sh\nrun", "a script that /bin/sh runs"],
  ["empty.exe", () => "", "no program for Windows or Linux"],
  ["letter.asar", () => "Dear Ana, how are you?", "no app archive"],
  ["half.asar", () => Buffer.from([4, 0, 0, 0, 200, 0, 0, 0, 1]), "The archive ends too early"],
  // Lengths that no memory holds.
  ["endless", () => enlarge("endless", linuxProgram("libc.so").fill(0xff, 54, 58)), "headers are damaged"],
  ["endless.asar", () => enlarge("endless.asar", Buffer.from([4, 0, 0, 0, 255, 255, 255, 127])), "list of files is damaged"],
  ["missing.exe", () => null, "There is no file"],
  ["Editor", () => null, "is a folder"],
])("%s gives a plain reason", async (name, content, reason) => {
  const written = content();
  if (written !== null) write(name, written);
  await expect(inspectProgram(at(name))).rejects.toThrow(reason);
});

test("a program is found by its path, its command, its entry in the menu and its folder", async () => {
  write("bin/write", "#!/bin/sh\nexec elsewhere");
  write("menu/write.desktop", `[Desktop Entry]\nName=Pro Writer\nExec=env LANG=C "${at("lib/write/write")}" %U\n`);
  write("lib/write/write", linuxProgram("libc.so"));
  symlinkSync(at("lib/write/write"), at("bin/pro"));
  const places = { environment: { PATH: at("bin") }, menuFolders: [at("menu")], installFolders: [at("none"), at("opt")] };
  const find = async (query: string) => findInstalledProgram(query, places).then((found) => found, (error: Error) => error.message);

  const writer = { resolvedPath: at("lib/write/write") };
  const notes = { resolvedPath: at("opt/maker/Notes/notes"), companionAsarPath: at("opt/maker/Notes/resources/app.asar") };
  expect(await Promise.all(["pro", "pro writer", "write", at("lib/write"), "Notes", at("opt/maker/Notes/notes")].map(find)))
    .toEqual([writer, writer, writer, writer, notes, notes]);
  expect(await find("Solitaire")).toBe('No program named "Solitaire" was found on this machine. Give its full path.');
  expect(await find(at("gone"))).toBe(`There is no program at "${at("gone")}".`);
});
