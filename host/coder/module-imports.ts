import { posix } from "node:path";

const importedName = /(?:\bfrom|\bimport|\brequire\s*\(|\bimport\s*\()\s*["']([^"'\n]+)["']/g;
const ending = /(?:\/index)?\.(?:[cm]?[jt]sx?|vue|svelte|astro)$/i;

/** The names that a module imports, as it writes them. */
export function importsIn(text: string): string[] {
  return Array.from(text.matchAll(importedName), ([, name = ""]) => name);
}

/** Whether a name that one file imports means the other: "./a", "../lib/a.ts", or with an alias "@/lib/a" and "#lib/a". */
export function meansFile(name: string, importer: string, file: string): boolean {
  const target = file.replace(ending, "");
  if (name.startsWith(".")) return posix.join(posix.dirname(importer), name).replace(ending, "").replace(/\/$/, "") === target;
  const alias = /^[@#~]\/?(.+)$/.exec(name)?.[1]?.replace(ending, "");
  return alias !== undefined && alias.includes("/") ? `/${target}`.endsWith(`/${alias}`) : alias === target;
}
