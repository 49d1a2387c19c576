import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { deedAmong } from "#common/guards/programs/git-words.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { runToRead } from "./run-to-read.ts";

/** What nobody has committed in the rest of a repository, seen from a project that is one folder of it. */
export interface BeyondProject {
  uncommitted: readonly string[];
  staged: readonly string[];
}

const nothing: BeyondProject = { uncommitted: [], staged: [] };

/** Many an owner keeps all his companies in one repository, and git works on the whole of it. */
export async function findBeyond(cwd: string): Promise<BeyondProject> {
  const [up, own] = (await runToRead("git rev-parse --show-cdup --show-prefix", cwd))?.stdout.split("\n") ?? [];
  const work = up && own ? await getShellBridge()?.gitListOpenWork?.({ cwd: `${cwd}/${up}` }).catch(() => null) : null;
  const seenFromHere = (names: readonly string[]) => names.filter((name) => !name.startsWith(own ?? "")).map((name) => `${up}${name}`);
  return work?.ok ? { uncommitted: seenFromHere(work.uncommitted), staged: seenFromHere(work.staged) } : nothing;
}

/** "git reset --hard", "git stash": not "git checkout .", which stays in its folder. */
export function losesAll({ words: [program, ...rest] }: Pick<PlainCommand, "words">): boolean {
  if (program !== "git") return false;
  const [deed, ...behind] = rest.slice(deedAmong(rest));
  if (deed === "stash") return !behind.some((word) => /^(?:apply|branch|clear|drop|list|pop|show|--)$/.test(word));
  return /^(?:checkout|reset|switch)$/.test(deed ?? "") && behind.some((word) => /^(?:-f|--force|--hard|--discard-changes)$/.test(word)) && !behind.includes("--");
}
