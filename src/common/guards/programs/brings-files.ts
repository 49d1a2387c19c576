import { isLocalServerUrl, withLocalScheme } from "#common/net/local-server.ts";
import { deedAmong } from "./git-words.ts";
import { inPlace, isAway, type PlainCommand } from "./commands-in.ts";
import { factsOf, isOwnProgram } from "./known-programs.ts";
import { outputBefore, unknownPart } from "./shell-line.ts";

/** What a command brings from others. */
export type Bringing =
  /** Commits, as far as others have made them. `refs`: what it names, such as branches, and perhaps files. */
  | { from: "git"; folder: string; deed: string; refs: readonly string[] }
  /** Files from another place, such as an archive, a server or another folder. `isElsewhere`: they don't come into the project. */
  | { from: "outside"; isElsewhere?: boolean }
  /** It fetches something, and may only print it. */
  | { from: "print" }
  /** Nobody knows the program. Which files have changed by then tells whether it has brought any. */
  | { from: "unknown" };

const laysOut = /^(?:checkout|cherry-pick|merge|pull|read-tree|rebase|reset|restore|switch|worktree)$/;
const takesIn = /^(?:am|apply|clone|submodule)$/;
/** "git show mint:cart.js > cart.js" */
const prints = /^(?:cat-file|show)$/;
export const foreignAddress = /\bhttps?:\/\/(?!localhost\b|127\.|\[::1\])/i;
const onServer = /^(?:[\w.-]+@)?[\w.-]{2,}:/;

export function bringingOf(command: PlainCommand): Bringing | null {
  const { folder, words: [program = "", ...rest], standsIn } = command;
  const facts = factsOf(program);
  const operands = rest.filter((word) => !word.startsWith("-"));
  const leadsOut = (word: string) => isAway(word) || inPlace(folder, word).startsWith("..");
  if (program === "git") return broughtByGit(command);
  if (program === "gh") return /^(?:checkout|clone|download)$/.test(operands[1] ?? "") ? { from: "outside" } : null;
  switch (facts.brings) {
    case "packed files": return unpacks(command) ? { from: "outside", isElsewhere: leadsOut(aimOfUnzip(command)) } : null;
    case "copies": return operands.slice(0, -1).some((word) => onServer.test(word) || leadsOut(word)) ? { from: "outside", isElsewhere: leadsOut(operands.at(-1) ?? "") } : null;
    case "fetched files": return broughtByFetch(command);
    default: break;
  }
  if (facts.interprets) return rest.some((word) => /\s|\(/.test(word) && foreignAddress.test(word)) ? { from: "print" } : null;
  return Object.keys(facts).length === 0 && !standsIn && program !== "" && !isOwnProgram(program) ? { from: "unknown" } : null;
}

/** "tar xzf tea.tgz", but not "tar czf tea.tgz src" or "unzip -l tea.zip" */
export function unpacks({ words: [program = "", ...rest] }: PlainCommand): boolean {
  if (factsOf(program).brings !== "packed files") return false;
  if (program.endsWith("tar")) return /^-?[a-z]*x/i.test(rest[0] ?? "") || rest.some((word) => /^(?:-[a-z]*x[a-z]*|--extract|--get)$/i.test(word));
  return !rest.some((word) => /^(?:-[lptZ]|[alt])$/.test(word));
}

/** "unzip tax.zip -d ~/Documents"; "" for the folder in which it runs. */
export function aimOfUnzip({ words: [program, ...rest] }: Pick<PlainCommand, "words">): string {
  return program === "unzip" && rest.includes("-d") ? (rest[rest.indexOf("-d") + 1] ?? "") : "";
}

export const unpacksByProgram = /\b(?:zipfile|tarfile)\b[^]*(?:\s-e\b|--extract|extractall)|\bunpack_archive\b/;

/** "curl … | tar xz", "curl -O …/tea.zip && unzip tea.zip": what it changes here, nobody could see before. */
export function takesWhatIsFetched(commands: readonly PlainCommand[]): boolean {
  return commands.some((fetching, place) => {
    const { brings, interprets } = factsOf(fetching.words[0] ?? "");
    // What an app on this computer gives is unread as well.
    if (brings !== "fetched files" && !(interprets && bringingOf(fetching))) return false;
    const names = [...fetching.into, ...fetching.words.slice(1)].map((word) => word.replace(/^\w+:\/\/[^/]*|[?#].*/g, "").split("/").at(-1) ?? "").filter((name) => /^[^-].*\.\w+$/.test(name));
    return commands.slice(place).some((command) => {
      const isGiven = command.reads === outputBefore || command.words.some((word) => word.includes(unknownPart) || (word.includes("*") && unpacks(command)) || names.some((name) => word.includes(name)));
      return isGiven && changesByContent(command);
    });
  });
}

/** Whether what it gets says which files or records it changes. */
function changesByContent(command: PlainCommand): boolean {
  const { words: [program = "", ...rest], getsWords, standsIn } = command;
  if (standsIn === "text") return false;
  const { followsText, removes, brings, interprets } = factsOf(program);
  const isNamed = getsWords !== undefined || rest.some((word) => word.includes(unknownPart));
  return Boolean(followsText) || unpacks(command) || (program === "git" && /^(?:am|apply)$/.test(rest[deedAmong(rest)] ?? "")) || (interprets === true && unpacksByProgram.test(rest.join(" "))) || (isNamed && (removes === true || brings === "copies"));
}

function broughtByGit({ folder, words: [, ...rest], into }: PlainCommand): Bringing | null {
  const place = deedAmong(rest);
  const deed = rest[place] ?? "";
  // A patch that stands in the command itself is the agent's own.
  if (takesIn.test(deed)) return rest.some((word) => word.includes("\n")) ? null : { from: "outside" };
  const isKept = prints.test(deed) && (into.length > 0 || rest.some((word) => word.startsWith("--output=")));
  if (!laysOut.test(deed) && !isKept) return null;
  // "--source=mint"
  const refs = rest.slice(place + 1).map((word) => word.replace(/^--source=/, "").replace(isKept ? /:.*/ : "", "")).filter((word) => !word.startsWith("-"));
  return { from: "git", folder, deed, refs };
}

function broughtByFetch({ folder, words: [program = "", ...rest], into }: PlainCommand): Bringing | null {
  // An app on this computer is the owner's own.
  const addresses = rest.filter((word) => /^(?!-).*:\/\/|^localhost\b/.test(word)).map(withLocalScheme);
  if (addresses.length > 0 && addresses.every(isLocalServerUrl)) return null;
  const named = rest.flatMap((word, place) => (/^-[a-z]*o$|^--output(?:-document)?$/i.test(word) ? rest[place + 1] ?? "" : (/^--output(?:-document)?=(.*)/.exec(word)?.[1] ?? [])));
  const written = [...into, ...named];
  const isPrinted = program === "curl" ? !rest.some((word) => word.startsWith("--remote-name")) : rest.some((word) => /^-\w*O-$/.test(word));
  return (written.length > 0 ? written.every((file) => /^(?:-|\/dev\/\w+)$/.test(file)) : isPrinted) ? { from: "print" } : { from: "outside", isElsewhere: written.length > 0 && written.every((file) => isAway(file) || inPlace(folder, file).startsWith("..")) };
}
