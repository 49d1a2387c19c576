import { homedir } from "node:os";

/** A path as owners paste it: file managers put it in quotes, and "~" is his own folder. */
export function typedPath(text: string): string {
  return text.trim().replace(/^(["'])(.*)\1$/, "$2").replace(/^~(?=$|[\\/])/, () => homedir());
}
