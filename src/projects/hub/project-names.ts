/** One spelling for every way to write a folder's path, whatever system it comes from. */
export function normalizeProjectPath(path = ""): string {
  return path.trim().toLowerCase().replaceAll("\\", "/").replace(/(?<=.)\/+$/, "");
}

/** A program may have only a part of the project open, or the folder around it. */
export function isSameFolder(one: string, other: string): boolean {
  if (!one || !other) return false;
  const [first = "", second = ""] = [one, other].map((path) => `${normalizeProjectPath(path)}/`);
  return first.startsWith(second) || second.startsWith(first);
}

export function folderNameOf({ path }: { path: string }): string {
  return path.split(/[\\/]/).findLast((name) => name.trim() !== "")?.trim() ?? "";
}

export function isSameName(one = "", other = ""): boolean {
  return one !== "" && one.trim().toLowerCase() === other.trim().toLowerCase();
}
