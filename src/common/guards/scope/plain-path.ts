/** One form for every way to write a path, so that "src/./a/../b.ts" is no way around a rule about "src/b.ts". */
export function plainPath(path: string): string {
  const parts: string[] = [];
  for (const part of path.trim().toLowerCase().replaceAll("\\", "/").split("/")) {
    if (part === ".." && parts.length > 0 && parts.at(-1) !== "..") parts.pop();
    else if (part && part !== ".") parts.push(part);
  }
  return parts.join("/");
}
