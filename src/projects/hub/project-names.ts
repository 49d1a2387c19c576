/** One spelling for every way to write a folder's path, whatever system it comes from. */
export function normalizeProjectPath(path = ""): string {
  return path.trim().toLowerCase().replaceAll("\\", "/").replace(/(?<=.)\/+$/, "");
}

export function folderNameOf({ path }: { path: string }): string {
  return path.split(/[\\/]/).findLast((name) => name.trim() !== "")?.trim() ?? "";
}

/** The letters and digits alone, by which "Tea Shop", "tea_shop" and "tea-shop" are one name. */
export function nameToken(name = ""): string {
  return name.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
}

export function isSameName(one = "", other = ""): boolean {
  return one !== "" && one.trim().toLowerCase() === other.trim().toLowerCase();
}
