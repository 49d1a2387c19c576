/*
 * Judges from the words of a single command, without starting it, whether programs of the project
 * take part, or whether text that comes in is run as code. The first question passes through a row
 * of returns where the first match decides, so their order is part of the rule. Interpreters are
 * handed on to a check of their own, which tells code in the words from a script or a module. What
 * is known of a program comes from factsOf, and the folder is known by file names only.
 */
import { inPlace, isAway, isText, isUnclear, mayRunCode, type PlainCommand } from "./commands-in.ts";
import { filesLoadedBy, isProgram, programName, settingsOf, type FileNames } from "./files-run.ts";
import { factsOf, findsNoFiles, isOwnProgram } from "./known-programs.ts";
import { loadsPackage, modulesInFront } from "./own-modules.ts";
import { startsPrograms } from "./reaching-lines.ts";
import { unknownPart } from "./shell-line.ts";

/** What package managers only tell, or write into their own file. */
const onlyTells = /^(?:audit|bin|config|docs|env|explain|find-dupes|freeze|fund|get|help|info|init|licenses|list|ll|la|ls|outdated|owner|ping|pkg|prefix|query|repo|root|search|show|view|why|whoami)$/;
const tellsOfItself = /^(?:-V|--version|--help)$/;

/** Whether a command runs programs that lie in the folder where it works, and doesn't only read, write or list files there. */
export function runsOwnCode(command: PlainCommand, files: FileNames): boolean {
  const { folder, words: [program = "", ...rest], standsIn } = command;
  const facts = factsOf(program);
  // This has to stand before the next check, which would say yes to an unclear program name even
  // where the command is only text.
  if (standsIn === "text" || (standsIn === "order" && !mayRunCode(facts))) return false;
  // A name that can't be told counts as a run, so doubt leads to yes.
  if (isOwnProgram(program) || isUnclear(program) || takesOwnPrograms(command, files)) return true;
  const { interprets, managesPackages, takesOrders, buildsFolder } = facts;
  // "-v" counts only as the first word: "npm -v" tells a version, while the one in "python3 -m
  // pytest -v" changes nothing here.
  if (facts.handlesFiles || tellsOfItself.test(rest[0] ?? "") || ((managesPackages || interprets) && rest[0] === "-v")) return false;
  const [order = "", ...operands] = rest.filter((word) => !word.startsWith("-"));
  // "npm audit fix" has the order "audit", which only tells, but "fix" among the operands makes it
  // a yes. A bare "yarn" has the order "", which matches nothing in the list, and so counts as
  // well.
  if (managesPackages) return !onlyTells.test(order) || operands.includes("fix");
  if (interprets) return runsGivenCode(command, files);
  if (takesOrders && !buildsFolder) return /^(?:build|buildx|compose)$/.test(order) && !/^(?:logs|ls|ps)$/.test(operands[0] ?? "");
  // "version" is kept out of onlyTells because "npm version" changes package.json and runs
  // scripts.
  if (takesOrders && (onlyTells.test(order) || order === "version")) return false;
  if (buildsFolder || programName.test(program) || files.has(inPlace(folder, program))) return true;
  // Where no settings are found, this gives false, so a program that no check above has caught
  // ends as a no.
  return settingsOf(command, files.names).some((file) => programName.test(file) || !findsNoFiles(facts));
}

/** "PATH=tools:$PATH ls", "sort --compress-program=tools/press": programs of the project take part, whichever one is called. */
function takesOwnPrograms({ folder, words: [program = "", ...rest], sets }: PlainCommand, files: FileNames): boolean {
  const isHere = (path: string) => !isAway(path) && files.has(inPlace(folder, path)) && isProgram(path);
  const searched = sets.flatMap((word) => /^PATH=([^]*)/.exec(word)?.[1]?.split(/[:;]/) ?? []);
  // A folder of the project in the search path is enough, without a look at its files:
  // "PATH=tools:$PATH" gives "tools", which could hold an "ls" of its own.
  if (searched.some((path) => path !== "" && !isAway(path))) return true;
  const given = factsOf(program).startsNothing ? [] : rest.filter((word) => word.startsWith("-"));
  // The first piece is the name of the setting or switch, so "--compress-program=src/cart.ts"
  // leaves src/cart.ts to look up.
  return [...sets, ...given].some((word) => word.split(/[\s=,:]+/).slice(1).some(isHere));
}

function runsGivenCode({ folder, words: [program = "", ...rest] }: PlainCommand, files: FileNames): boolean {
  if (program.startsWith("py") && modulesInFront(folder, files).length > 0) return true;
  // "perl -I. -MText::Tea"
  if (program === "perl" && rest.some((word) => word.startsWith("-I"))) return true;
  const place = rest.findIndex((word) => !word.startsWith("-"));
  const operand = rest[place];
  // "cat pay.sh | sh", "node --test"
  if (operand === undefined) return true;
  // For "node src/cart.ts" the place is 0, and rest[-1] is undefined, so this becomes "" and the
  // command ends as a script that runs.
  const how = rest[place - 1] ?? "";
  if (isText.test(how)) {
    // The code itself is left out, but files beside it count: in "node -e 1 -r ./src/cart.ts", the
    // file is loaded before the code "1" runs.
    const others = rest.filter((_, at) => at !== place).map((word) => inPlace(folder, word));
    // Those of a shell stand for themselves.
    const loaded = factsOf(program).isShell ? [] : filesLoadedBy(operand, program.startsWith("py") ? "inline.py" : "inline.js").map((file) => inPlace(folder, file));
    return [...others, ...loaded].some((file) => programName.test(file) && files.has(file)) || (!factsOf(program).isShell && (startsPrograms(operand) || (!program.startsWith("py") && loadsPackage(operand))));
  }
  if (how !== "-m") return true;
  const module = operand.replaceAll(".", "/");
  // "tools.pay" is looked up as tools/pay.py and tools/pay/__main__.py. pytest lies in neither
  // place, but is judged as a program under its own name.
  return [`${module}.py`, `${module}/__main__.py`].some((file) => files.has(inPlace(folder, file))) || mayRunCode(factsOf(operand));
}

/** "curl … | sh", "sh -c "$(curl …)"": what comes in is run at once. */
export function runsWhatItReads({ words: [program = "", ...rest], standsIn }: PlainCommand): boolean {
  if (standsIn === "text") return false;
  if (/^(?:eval|iex|invoke-expression)$/i.test(program)) return true;
  if (!factsOf(program).interprets) return false;
  const place = rest.findIndex((word) => !word.startsWith("-"));
  // "-" starts with a dash too, so "python3 -" has no operand and takes its code from the input.
  // Otherwise, only an operand with an unknown part counts, as in sh -c "$(curl …)".
  return place === -1 ? !rest.some((word) => tellsOfItself.test(word)) : (rest[place] ?? "").includes(unknownPart);
}
