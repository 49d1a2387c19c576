/*
 * Finds the variables that a command uses and asks `printenv` for their values, so that `$TEAM`
 * can be shown as what it stands for.
 */
import { shorten } from "#common/text/shorten.ts";
import { secretNamedBy } from "#common/vault/secret-names.ts";
import { withoutSecrets } from "../../second-look/without-secrets.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";

const mostVariables = 4;
const longest = 600;
const ofShell = /^(?:HOME|OLDPWD|PATH|PWD|RANDOM|SHELL|TMPDIR|USER)$/;

/** "mail -s News $TEAM": whom that means, only the computer's own settings say. */
export async function findSetVariables({ own, files }: CommandReading): Promise<string[]> {
  const used = new Set(own.flatMap(({ words }) => Array.from(words.join(" ").matchAll(/\$\{?([A-Za-z_]\w*)/g), ([, name = ""]) => name)));
  // A name that suggests a secret is never printed, and the variable of a `for` loop gets its
  // value from the command itself, not from the computer.
  const named = [...used].filter((name) => !ofShell.test(name) && secretNamedBy(name) === null && !own.some(({ words }) => words[0] === "for" && words[1] === name)).slice(0, mostVariables);
  const told = named.map(async (name) => {
    const value = (await runToRead(`printenv ${name}`, files.folder))?.stdout.trim();
    // Secrets are taken out before shortening, as a cut could leave half of one that is no longer
    // recognised.
    return value ? `on this computer, ${shorten(withoutSecrets(`$${name}=${value}`), longest)}` : "";
  });
  return (await Promise.all(told)).filter(Boolean);
}
