import { factsOf } from "#common/guards/programs/known-programs.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { CommandReading } from "./read-command.ts";
import { pattern } from "./meant-files.ts";

/** "~/Pictures/*old*", "/home/ana/cups/cup.glb" */
const place = /(?<![\w./:])(?:~|\$HOME|\/(?!(?:bin|dev|etc|lib\w*|nix|opt|proc|run|sbin|sys|usr)\/)[\w.-]+)\/[\w./*?-]*\w[\w./*?-]*/g;
const mostPlaces = 20;

/** The places outside of projects that a step's programs name in their text: they may do anything with them. */
export function placesNamedBy(action: AgentAction, reading: CommandReading | null): string[] {
  return [...new Set(programTextsOf(action, reading).flatMap((text) => text.match(place) ?? []))].slice(0, mostPlaces);
}

/** The programs that a step writes itself, or runs. */
function programTextsOf(action: AgentAction, reading: CommandReading | null): string[] {
  if (action.tool === "run_desktop_app_bridge") return ["scriptContent", "inputFilePath", "outputPath"].map((name) => actionText(action, name));
  const inWords = (reading?.own ?? []).flatMap(({ words, standsIn }) => (standsIn === "text" || factsOf(words[0] ?? "").handlesFiles ? [] : words.slice(1).filter((word) => /[\s(]/.test(word))));
  // rm "$(ls -d ~/Backups/* | tail -1)"
  const inBrackets = reading?.line.match(/\$\([^()]+\)/g) ?? [];
  return [...inWords, ...inBrackets, ...(reading?.run ?? []).map(({ text }) => text)];
}

/** All that may change by a place: the file itself, and what lies in it or beside what its name means. */
export function changedAt(named: string): string[] {
  const start = named.search(pattern);
  return start === -1 ? [named, `${named.replace(/\/$/, "")}/*`] : [`${named.slice(0, named.lastIndexOf("/", start))}/*`];
}
