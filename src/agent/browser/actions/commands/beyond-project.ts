import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { deedAmong, putsAside } from "#common/guards/programs/git-words.ts";
import { runToRead } from "./run-to-read.ts";

/** What nobody has committed in the rest of a repository, seen from a project that is one folder of it. */
export interface BeyondProject {
  uncommitted: readonly string[];
  staged: readonly string[];
}

/** Many an owner keeps all his companies in one repository, and git works on the whole of it. */
export async function findBeyond(cwd: string): Promise<BeyondProject> {
  const [up, own] = (await runToRead("git rev-parse --show-cdup --show-prefix", cwd))?.stdout.split("\n") ?? [];
  const run = up && own ? await runToRead("git -c core.quotepath=off status --porcelain --untracked-files=all :/", cwd) : null;
  const changes = Array.from((run?.stdout ?? "").matchAll(/^(.). (?:.* -> )?"?(.+?)"?$/gm), ([, staged = "", name = ""]) => ({ isStaged: !/[ ?]/.test(staged), name }));
  const seenFromHere = (some: typeof changes) => some.filter(({ name }) => !name.startsWith(own ?? "")).map(({ name }) => `${up}${name}`);
  return { uncommitted: seenFromHere(changes), staged: seenFromHere(changes.filter(({ isStaged }) => isStaged)) };
}

/** "git reset --hard", "git stash": not "git checkout .", which stays in its folder. */
export function losesAll({ words: [program, ...rest] }: Pick<PlainCommand, "words">): boolean {
  if (program !== "git") return false;
  const [deed, ...behind] = rest.slice(deedAmong(rest));
  // Behind "--", it names files.
  if (deed === "stash") return putsAside(rest) && !behind.includes("--");
  return /^(?:checkout|reset|switch)$/.test(deed ?? "") && behind.some((word) => /^(?:-f|--force|--hard|--discard-changes)$/.test(word)) && !behind.includes("--");
}
