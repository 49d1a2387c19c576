import { readdir } from "node:fs/promises";
import { join } from "node:path";

const mostFiles = 20_000;

/** What tools put there, not the owner. */
const madeFolders = new Set([
  "node_modules", ".git", "dist", "build", "out", "target", "coverage", "vendor", "__pycache__", ".venv", "venv", ".next", ".cache",
]);

/** The files in a folder by their relative paths, those nearer to the top first. */
export async function listRepoFiles(folder: string): Promise<string[]> {
  const files: string[] = [];
  const folders = [""];
  for (const parent of folders) {
    const entries = await readdir(join(folder, parent), { withFileTypes: true }).catch(() => []);
    for (const entry of entries.toSorted((one, other) => (one.name < other.name ? -1 : 1))) {
      const path = parent ? `${parent}/${entry.name}` : entry.name;
      if (entry.isFile()) files.push(path);
      else if (entry.isDirectory() && !madeFolders.has(entry.name)) folders.push(path);
    }
    if (files.length >= mostFiles) break;
  }
  return files;
}
