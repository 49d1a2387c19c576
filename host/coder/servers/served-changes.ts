import { existsSync } from "node:fs";
import { join } from "node:path";
import type { FileChanges } from "../../atlas/changes/watched-folder.ts";
import type { WhenChanged } from "../../views/loaded-parts.ts";

/** For a server that answers with the files of its folder. `address` is its first page's; `isAtRoot`: they stand there as they do in the folder. */
export function servedChanges(changes: FileChanges, { folder, address, isAtRoot }: { folder: string; address: string; isAtRoot: boolean }): WhenChanged {
  const base = new URL(address).pathname.replace(/\/*$/, "/");
  return (path) => {
    const files = filesAt(path.startsWith(base) ? path.slice(base.length) : path);
    const isMeant = (changed: string) => files.some((file) => {
      if (`${file}/`.startsWith(`${changed}/`)) return true;
      return !isAtRoot && changed.endsWith(`/${file}`) && !existsSync(join(folder, file));
    });
    const times = [...changes].filter(([changed]) => isMeant(changed)).map(([, at]) => at);
    return times.length > 0 ? Math.max(...times) : undefined;
  };
}

function filesAt(path: string): string[] {
  const name = decoded(path).replace(/^\/+|\/+$/g, "");
  return name === "" ? ["index.html"] : [name, `${name}.html`, `${name}/index.html`];
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
