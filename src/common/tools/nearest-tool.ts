import { wordsIn } from "../text/words-in.ts";
import { factsOfTool, offeredTools } from "./all-tools.ts";

/** What models call the same thing elsewhere. */
const synonyms: Readonly<Record<string, string>> = {
  goto: "navigate", go: "navigate", visit: "navigate", browse: "navigate", url: "navigate", website: "navigate",
  tap: "click", press: "click", button: "click", checkbox: "click", tick: "click", toggle: "click", uncheck: "click", fill: "type", input: "type", enter: "type", set: "type", google: "search", web: "search",
  bash: "run", shell: "run", terminal: "run", execute: "run", exec: "run", command: "script", cmd: "run", python: "run",
  view: "read", get: "read", cat: "read", open: "read", screenshot: "page", snapshot: "page", observe: "page", content: "page", text: "page",
  create: "write", save: "write", replace: "edit", patch: "edit", update: "edit", modify: "edit", str: "edit",
  ls: "list", dir: "list", directory: "files", folder: "files", sleep: "wait", dropdown: "select", option: "select",
  done: "finish", complete: "finish", end: "finish", final: "finish", answer: "finish", respond: "finish", submit: "finish",
  question: "ask", human: "user", clarify: "ask", note: "memory", remember: "memory", hotkey: "key",
  export: "harvest", extract: "harvest", scrape: "harvest", collect: "harvest", csv: "harvest", table: "harvest", company: "project",
};

/** Many tools have these in common: "send_email" is nowhere near "send_bug_report", which some models would send at once. */
const sayNothing = new Set(["add", "and", "browser", "check", "create", "delete", "find", "get", "make", "open", "plan", "request", "save", "send", "set", "start", "task", "update"]);

/** Two names that share fewer pairs of letters are no slip of the pen. */
const leastLikeness = 0.5;

/** The tool that a name which no tool has most likely means, by its words and the parameters given; null where nothing comes near. */
export function findNearestTool(name: string, parameters: readonly string[]): string | null {
  const wanted = wordsOf(name);
  const meant = new Set(wanted.map((word) => synonyms[word] ?? word));
  const tellingWords = tellingWordsOf(name);
  const telling = new Set(tellingWords.flatMap((word) => [word, synonyms[word] ?? word]));
  const scores = [...offeredTools].flatMap(([tool, { example }]) => {
    const words = wordsOf(tool);
    const shared = words.filter((word) => wanted.includes(word)).length * 3 + words.filter((word) => meant.has(word)).length * 3;
    const slip = likeness(tellingWords.join("_"), tellingWordsOf(tool).join("_"));
    if (!words.some((word) => telling.has(word)) && slip < leastLikeness) return [];
    const fitting = Object.keys(example).filter((parameter) => parameters.includes(parameter)).length;
    return { tool, score: (shared + slip * 2) / Math.sqrt(words.length) + fitting };
  });
  return scores.toSorted((one, other) => other.score - one.score)[0]?.tool ?? null;
}

/** A typical action of a tool, as the model has to write it. */
export function exampleOf(tool: string): string {
  const facts = factsOfTool(tool);
  return `<vyra_action>${JSON.stringify({ tool, ...(facts && "example" in facts && facts.example) })}</vyra_action>`;
}

function wordsOf(name: string): string[] {
  return wordsIn(name.replace(/(?<=\p{Ll})(?=\p{Lu})|_/gu, " "));
}

function tellingWordsOf(name: string): string[] {
  return wordsOf(name).filter((word) => !sayNothing.has(word));
}

/** How many pairs of letters two names share, from 0 to 1: for slips of the pen, which are rare at the start. */
function likeness(one: string, other: string): number {
  if (one[0] !== other[0]) return 0;
  const pairsOf = (text: string) => new Set(Array.from({ length: Math.max(0, text.length - 1) }, (_, at) => text.slice(at, at + 2)));
  const [pairs, others] = [pairsOf(one), pairsOf(other)];
  return (2 * [...pairs].filter((pair) => others.has(pair)).length) / Math.max(1, pairs.size + others.size);
}
