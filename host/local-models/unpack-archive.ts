import { execFile } from "node:child_process";
import { join } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);

/** The system's own, which on Windows and macOS also reads zip files. Another on the path may not. */
const tar = process.platform === "win32" ? join(process.env["SystemRoot"] ?? "C:\\Windows", "System32", "tar.exe") : "tar";

/** Unpacks a zip or tar file into an existing folder, and nothing outside of it. */
export async function unpackArchive(archive: string, folder: string): Promise<void> {
  const options = { windowsHide: true, maxBuffer: 64 * 1024 * 1024 };
  const { stdout } = await run(tar, ["-tf", archive], options);
  const strays = stdout.split(/\r?\n/).filter((name) => /^([\\/]|[a-z]:)|(^|[\\/])\.\.([\\/]|$)/i.test(name));
  if (strays.length > 0) throw new Error(`The archive wants to write outside of its folder: ${strays[0]}`);
  await run(tar, ["-xf", archive, "-C", folder], options);
}
