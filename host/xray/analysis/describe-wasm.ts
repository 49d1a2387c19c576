/*
 * Lists the imports and exports of a WebAssembly module, grouped by kind. The start of the file is
 * checked first, then the whole is read and compiled, and `listBy` turns both lists into lines.
 */
import { readFile } from "node:fs/promises";
import { someNames } from "#common/text/some-names.ts";
import { FileParts } from "../programs/file-parts.ts";

/**
 * `module` is there for imports only: it names where they come from.
 */
interface Member {
  name: string;
  kind: string;
  module?: string;
}

/** The types of Node don't know it. */
const { compile, Module } = (globalThis as unknown as { WebAssembly: {
  compile(code: Uint8Array): Promise<object>;
  Module: { imports(module: object): Member[]; exports(module: object): Member[] };
} }).WebAssembly;

const largest = 200_000_000;
const mostNames = 60;

/** What a WebAssembly module offers and needs. It is compiled, never run. */
export async function describeWasm(path: string): Promise<string> {
  // The size is checked before the whole file is loaded. `Math.min` keeps the read within files
  // shorter than the signature.
  const isModule = await FileParts.read(path, async (file) => {
    return file.size <= largest && (await file.at(0, Math.min(4, file.size))).toString("latin1") === "\0asm";
  });
  if (!isModule) throw new Error("This is no WebAssembly module.");
  const module = await compile(await readFile(path));
  return [
    "WebAssembly module",
    ...listBy(Module.imports(module), ({ module: from, kind }) => `Needs from "${from}" (${kind})`),
    ...listBy(Module.exports(module), ({ kind }) => `Offers (${kind})`),
  ].join("\n");
}

function listBy(members: readonly Member[], headingOf: (member: Member) => string): string[] {
  // Headings keep the order in which they first appear. Two functions and a memory from "env" give
  // two lines, one for each kind.
  return [...new Set(members.map(headingOf))].map((heading) => {
    const names = members.filter((member) => headingOf(member) === heading).map(({ name }) => name);
    return `${heading}: ${someNames(names, mostNames)}`;
  });
}
