import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";

/** "web@tea.test:/var/www" */
const otherComputer = /^(?:[\w.-]+@)?[\w-][\w.-]+:/;

/** A program that only handles files sends none, but for "rsync site web@tea.test:". Of one that isn't known, nobody can tell. */
export function maySend({ words: [program = "", ...rest], standsIn }: PlainCommand): boolean {
  const { handlesFiles, followsText, brings, worksOnCode } = factsOf(program);
  if (standsIn || program === "" || program === "git" || worksOnCode) return false;
  return handlesFiles ? brings === "copies" && rest.some((word) => otherComputer.test(word)) : !followsText;
}

/** "zip -r cups.zip cups && mutt -a cups.zip", "cat letter.html | sendmail" */
export function handsOn(command: PlainCommand, after: readonly PlainCommand[]): boolean {
  const { packs, brings } = factsOf(command.words[0] ?? "");
  if (command.standsIn) return false;
  if (packs || brings === "copies") return after.some(maySend);
  const others = after.filter(({ standsIn }) => !standsIn);
  const end = others.findIndex(({ reads }) => reads !== outputBefore);
  return others.slice(0, end === -1 ? others.length : end).some(maySend);
}
