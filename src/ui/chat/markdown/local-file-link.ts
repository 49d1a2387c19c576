import { decoded } from "#common/text/decoded.ts";

export interface LocalFileLink {
  path: string;
  line?: number;
  isMarkdown: boolean;
}

const drivePath = /^[a-z]:[\\/]/i;
/** ":12", ":12:5", "#L12" or "#L12-L20" at the end of a target. */
const lineMark = /(?::(\d+)(?::\d+)?|#L(\d+)(?:-L?\d+)?)$/;

/** As Linux and macOS write it. A site's own "/pricing" begins like it, too, and is no file. */
const unixFile = /^\/(?:home|Users|root|tmp|private|mnt|media|Volumes|opt|srv|usr|var|data|workspaces?)\/.*\.\w+(?:[:#]|$)/;

/** What belongs to a file's name, but would end its address: "Invoice #12.pdf". */
const signsOfName = /%(?![\da-f]{2})|\?|#(?!L\d+(?:-L?\d+)?$)/gi;

/** Whether a target may have blanks: no address has any. */
export function isFilePath(target: string): boolean {
  return drivePath.test(target) || unixFile.test(target);
}

/** Models name a file as the machine does: "/home/ana/plan.md" is "file:///home/ana/plan.md". Any other target stays as it is. */
export function asFileAddress(target: string): string {
  const address = unixFile.test(target) ? `file://${target}` : target;
  return /^file:/i.test(address) ? address.replace(signsOfName, encodeURIComponent) : address;
}

/** Reads links into the owner's folders: "file:///" addresses and paths with a drive letter. */
export function readLocalFileLink(target: string): LocalFileLink | null {
  const isAddress = /^file:\/\/\//i.test(target);
  if (!isAddress && !drivePath.test(target)) return null;
  const [mark = "", ...lines] = lineMark.exec(target) ?? [];
  const place = target.slice(0, target.length - mark.length);
  const path = isAddress ? decoded(place.slice("file://".length)).replace(/^\/(?=[a-z]:)/i, "") : place;
  const line = lines.find(Boolean);
  return { path, ...(line && { line: Number(line) }), isMarkdown: /\.md$/i.test(path) };
}
