import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { CommandReading } from "./read-command.ts";
import { pattern } from "./meant-files.ts";

/** "~/Pictures/*old*", "/home/ana/cups/cup.glb" */
const place = /(?<![\w./:])(?:~|\$HOME|\/(?:home|Users|Volumes|mnt|media)\/[\w.-]+)\/[\w./*?-]*\w[\w./*?-]*/g;
const mostPlaces = 20;

/** The places outside of projects that the text of a program names, which may do anything with them. */
export function placesNamedIn(texts: readonly string[]): string[] {
  return [...new Set(texts.flatMap((text) => text.match(place) ?? []))].slice(0, mostPlaces);
}

/** The programs that a step writes itself, or runs. */
export function programTextsOf({ tool, ...action }: AgentAction, reading: CommandReading | null): string[] {
  if (tool === "run_desktop_app_bridge") return [actionText({ tool, ...action }, "scriptContent"), actionText({ tool, ...action }, "outputPath")];
  const inWords = (reading?.own ?? []).flatMap(({ words, standsIn }) => (standsIn === "text" ? [] : words.slice(1).filter((word) => /[\s(]/.test(word))));
  return [...inWords, ...(reading?.run ?? []).map(({ text }) => text)];
}

/** All that may change by a place: the file itself, and what lies in it or beside what its name means. */
export function changedAt(named: string): string[] {
  const start = named.search(pattern);
  return start === -1 ? [named, `${named.replace(/\/$/, "")}/*`] : [`${named.slice(0, named.lastIndexOf("/", start))}/*`];
}
