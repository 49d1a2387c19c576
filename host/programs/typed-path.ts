import { homedir } from "node:os";
import { fileURLToPath } from "node:url";

/** A path as owners paste it: file managers put it in quotes or make an address of it, terminals mark each blank, and "~" is his own folder. */
export function typedPath(text: string): string {
  const path = text.trim().replace(/^(["'])(.*)\1$/, "$2");
  if (URL.parse(path)?.protocol === "file:") return fileURLToPath(path);
  return (process.platform === "win32" ? path : path.replaceAll("\\ ", " ")).replace(/^~(?=$|[\\/])/, () => homedir());
}
