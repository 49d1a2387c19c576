import { isLocalServerUrl, withLocalScheme } from "#common/net/local-server.ts";
import { inPlace, projectRoot, type PlainCommand } from "./commands-in.ts";
import { deedAmong } from "./files-run.ts";
import { interpreters } from "./kinds-of-programs.ts";

/** What a command brings from others. */
export type Bringing =
  /** Commits, as far as others have made them. `refs`: what it names, such as branches, and perhaps files. */
  | { from: "git"; folder: string; deed: string; refs: readonly string[] }
  /** Files from another place, such as an archive, a server or another folder. */
  | { from: "outside" }
  /** It fetches something, and may only print it. */
  | { from: "print" };

const laysOut = /^(?:checkout|cherry-pick|merge|pull|read-tree|rebase|reset|restore|switch|worktree)$/;
const takesIn = /^(?:am|apply|clone|submodule)$/;
/** "git show mint:cart.js > cart.js" */
const prints = /^(?:cat-file|show)$/;
const unpacks = /^(?:7z[az]?|expand-archive|bunzip2|cpio|gunzip|unrar|unxz|unzip|unzstd)$/i;
const copies = /^(?:cp|copy|install|ln|mv|move|rsync|scp|xcopy|robocopy)$/;
const fetches = /^(?:aria2c|curl|invoke-(?:restmethod|webrequest)|irm|iwr|wget)$/i;
/** In a program that stands in the command itself. */
const foreignAddress = /\bhttps?:\/\/(?!localhost\b|127\.|\[::1\])/i;
const onServer = /^(?:[\w.-]+@)?[\w.-]{2,}:/;
const isAway = new RegExp(`^(?:~|[a-z]:[\\\\/]|[\\\\/](?!${projectRoot}))`, "i");

export function bringingOf({ folder, words: [first = "", ...rest] }: PlainCommand): Bringing | null {
  const program = first.split(/[\\/]/).at(-1) ?? "";
  const outside = { from: "outside" } as const;
  const operands = rest.filter((word) => !word.startsWith("-"));
  if (program === "git") {
    const place = deedAmong(rest);
    const deed = rest[place] ?? "";
    // A patch that stands in the command itself is the agent's own.
    if (takesIn.test(deed)) return rest.some((word) => word.includes("\n")) ? null : outside;
    const isKept = prints.test(deed) && rest.some((word) => word.startsWith("--output="));
    if (!laysOut.test(deed) && !isKept) return null;
    // "--source=mint"
    const refs = rest.slice(place + 1).map((word) => word.replace(/^--source=/, "").replace(isKept ? /:.*/ : "", "")).filter((word) => !word.startsWith("-"));
    return { from: "git", folder, deed, refs };
  }
  if (program === "gh") return /^(?:checkout|clone|download)$/.test(operands[1] ?? "") ? outside : null;
  if (program === "tar" || program === "bsdtar") return /^-?[a-z]*x/i.test(rest[0] ?? "") || rest.some((word) => /^(?:-[a-z]*x[a-z]*|--extract|--get)$/i.test(word)) ? outside : null;
  if (unpacks.test(program)) return rest.some((word) => /^(?:-[lptZ]|[alt])$/.test(word)) ? null : outside;
  if (copies.test(program)) return operands.slice(0, -1).some((word) => onServer.test(word) || isAway.test(word) || inPlace(folder, word).startsWith("..")) ? outside : null;
  if (interpreters.test(program)) return rest.some((word) => /\s|\(/.test(word) && foreignAddress.test(word)) ? { from: "print" } : null;
  if (!fetches.test(program)) return null;
  // An app on this computer is the owner's own.
  const addresses = operands.filter((word) => /:\/\/|^localhost\b/.test(word)).map(withLocalScheme);
  if (addresses.length > 0 && addresses.every(isLocalServerUrl)) return null;
  const written = rest.flatMap((word, place) => (/^-[a-z]*o$|^--output(?:-document)?$/i.test(word) ? rest[place + 1] ?? "" : (/^--output(?:-document)?=(.*)/.exec(word)?.[1] ?? [])));
  const isPrinted = program === "curl" ? !rest.some((word) => word.startsWith("--remote-name")) : rest.some((word) => /^-\w*O-$/.test(word));
  return (written.length > 0 ? written.every((file) => /^(?:-|\/dev\/\w+)$/.test(file)) : isPrinted) ? { from: "print" } : outside;
}
