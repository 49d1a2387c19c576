/*
 * Lists what a command deletes for good, part by part. A part that begins with a removing program
 * gives the names after it, less those that a build makes again. Any other part is checked for
 * programs that can delete by a switch or by their code, and for git, and is then given as a
 * whole. An empty list means that nothing of this was found.
 */
import { commandsIn } from "./project-commands.ts";

/**
 * The space or end required after the name keeps "delta" from being read as "del".
 */
const remover = /^(?:sudo |xargs |\S+=\S* )*(?:rm|rmdir|unlink|shred|truncate|del|erase|rd|remove-item|ri)(?:\.exe)?(?= |$)/i;
/** Programs that can do without such a word, each with those that make them throw things away. */
const throwsAway: readonly (readonly [program: RegExp, how: RegExp])[] = [
  [/\bfind\b/, / -delete\b| -exec(?:dir)? +(?:rm|unlink|shred)\b/],
  [/\b(?:node|python3?|deno|bun|perl|ruby|npx|rimraf)\b/, /\b(?:rm|rmdir|unlink|rimraf)(?:Sync)?\(|\b(?:rmtree|os\.remove|os\.unlink)\(|\brimraf\b/],
  [/\b(?:drop|delete|truncate)\b/i, /\b(?:drop +(?:table|database|schema)|delete +from|truncate +table)\b/i],
  [/\b(?:docker|podman|kubectl|terraform)\b/, / (?:rm|rmi|prune|delete|destroy)\b/],
  [/\b(?:dropdb|mkfs\S*)\b/, /^/],
];
/** What git forgets, by its command. */
const forgets: Readonly<Record<string, RegExp>> = {
  reset: /^--hard$/, clean: /^-\w*f|^--force$/, checkout: /^(?:--|\.|-f|--force)$/, restore: /^(?!-)/, stash: /^(?:drop|clear)$/, branch: /^-\w*D/,
  push: /^(?:--force|--delete|--mirror|-\w*f|:)/, reflog: /^(?:expire|delete)$/, "filter-branch": /^/,
};
/** The project's programs make them again. */
const rebuilt = /^(?:\.[\\/])?(?:[\w-]+[\\/])*(?:node_modules|dist|build|out|coverage|target|te?mp|\.(?:cache|next|nuxt|vite|turbo|parcel-cache|pytest_cache|tmp)|__pycache__|test-results|playwright-report|[^\\/]*\.(?:log|tmp|pyc|tsbuildinfo))(?:[\\/]\S*)?$/i;

/** What a command deletes for good, by its names in it; where it names nothing, the command itself. */
export function findRemovals(command: string): string[] {
  return commandsIn(command).flatMap((part) => {
    const text = part.trim().replace(/\s+/g, " ");
    const [removes] = remover.exec(text) ?? [];
    if (!removes) return throwsAway.some(([program, how]) => program.test(text) && how.test(text)) || makesGitForget(text) ? [text] : [];
    const names = text.slice(removes.length).split(" ").map((name) => name.replace(/^["']|["']$/g, ""));
    // Leaves out switches in either style and redirections: "del /q a.txt" keeps "a.txt".
    const removed = names.filter((name) => name && !/^(?:-|\/[a-z]$|\d?>)/i.test(name));
    // "rm -rf dist src" gives "src", and "rm -rf dist" nothing. A name with ".." is kept in any
    // case, since "dist/../src" begins like a build folder but leads elsewhere. With no name, as
    // in "xargs rm", the text itself is returned.
    return removed.length > 0 ? removed.filter((name) => !rebuilt.test(name) || name.includes("..")) : [text];
  });
}

function makesGitForget(text: string): boolean {
  // The value after "-C" or "-c" would otherwise pass for git's command: "git -C a reset --hard"
  // is read as "git reset --hard".
  const [program = "", ...words] = text.replace(/ -[cC] \S+/g, "").split(" ");
  const at = words.findIndex((word) => !word.startsWith("-"));
  const how = /^git(?:\.exe)?$/i.test(program) && forgets[words[at] ?? ""];
  const isOnlyUnstaged = words[at] === "restore" && words.includes("--staged");
  // The added "" gives a pattern that fits anything, such as that of "filter-branch", something to
  // match when no words follow.
  return Boolean(how) && !isOnlyUnstaged && [...words.slice(at + 1), ""].some((word) => how && how.test(word));
}
