import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";

export const typeScriptFile = /\.[cm]?[jt]sx?$/i;

/** Plain scripts are checked by their syntax alone, unless the project wants more. */
export function hasTypes(folder: string, filePath: string): boolean {
  if (/\.[cm]?tsx?$/i.test(filePath)) return true;
  const config = ["tsconfig.json", "jsconfig.json"].map((name) => join(folder, name)).find((path) => existsSync(path));
  return config !== undefined && /"checkJs"\s*:\s*true/.test(readFileSync(config, "utf8"));
}
