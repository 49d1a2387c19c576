/**
 * A file as the project names it, from what a page says: a whole address, a path from the top of the disk, or a relative one.
 * "" for one that leads out of the project.
 */
export function projectPath(named: string, folder: string): string {
  const address = URL.parse(named);
  const isServed = address?.protocol.startsWith("http") ?? false;
  const path = (isServed && address ? decodeURIComponent(address.pathname).replace(/^\/@fs(?=\/)/, "") : named)
    .replaceAll("\\", "/").replace(/^file:\/\/(?:\/(?=[a-z]:))?/i, "").replace(/\?.*$/, "");
  const start = `${folder.replaceAll("\\", "/").replace(/\/+$/, "")}/`;
  const relative = path.startsWith(start) ? path.slice(start.length) : path.replace(/^(?:\.?\/)+/, "");
  return /^[a-z]:|(?:^|\/)\.\.(?:\/|$)/i.test(relative) ? "" : relative;
}
