import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { holdsReading } from "#agent/browser/snapshot/reading-marks.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { currentTask, sandboxOf } from "#agent/task/take-task-facts.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { offeredTools } from "#common/tools/all-tools.ts";
import { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import type { Subject } from "#common/tools/tool-facts.ts";
import { getExecutionMode } from "#conversation/limits/execution-mode.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { subjectsAtHand } from "./subjects-at-hand.ts";

/** They come and go with every step, and what a provider is to cache must not. */
const subjectsOfBrowser: ReadonlySet<Subject | undefined> = new Set(["page", "pageInView", "severalTabs", "realChrome"]);

const laterTools: readonly (readonly [Subject, string])[] = [
  ["project", "an open project: for its files, commands, tests and git"],
  ["plan", "a saved plan: to change it"],
];

/** The tools that the chat's bot may use, and that reach somebody: others would only be refused. */
export function usableTools(): typeof offeredTools {
  const isPrivileged = sandboxOf(currentTask()).allowed;
  return new Map([...offeredTools].filter(([tool, { reach }]) => {
    return (isPrivileged || !reach || !reachRules[reach].isPrivileged) && (!Object.hasOwn(bridgeToolFacts, tool) || reachesBridge(tool));
  }));
}

function reachesBridge(tool: string): boolean {
  return tool === "start_app_tunnel" ? getShellBridge()?.bridgeStartAppTunnel !== undefined : hasCodingProgram(dockedBrowserAgent);
}

/** What the model is told it can do, but for what only a page allows. */
export function buildToolGuide(): string {
  const { reason } = sandboxOf(currentTask());
  const subjects = subjectsAtHand();
  const later = laterTools.flatMap(([subject, tools]) => (subjects.has(subject) ? [] : [tools]));
  return [
    ...toolLines((subject) => !subjectsOfBrowser.has(subject) && (!subject || subjects.has(subject))),
    `More tools come with ${["a page that you have read: to click, type, choose and scroll, save its tables and watch its videos", ...later].join("; with ")}.`,
    ...(reason ? [`\n${reason}`] : []),
  ].join("\n");
}

/** The tools for the page in front; "" while there is none. `sent`: what the request holds beside this. */
export function buildPageToolGuide(sent: readonly string[]): string {
  const subjects = subjectsAtHand();
  if (sent.some(holdsReading)) subjects.add("pageInView");
  const lines = toolLines((subject) => subject !== undefined && subjectsOfBrowser.has(subject) && subjects.has(subject));
  return lines.length > 0 ? ["TOOLS FOR PAGES:", ...lines].join("\n") : "";
}

function toolLines(isMeant: (subject?: Subject) => boolean): string[] {
  const isPlanning = getExecutionMode() === "plan";
  return [...usableTools()].flatMap(([tool, facts]) => {
    const subject = "worksOn" in facts ? facts.worksOn : undefined;
    // Of what is pressed in a page, plan mode lets out what only reads.
    const isRefused = isPlanning && facts.effect === "changes" && subject !== "pageInView";
    if ("isToldOnDemand" in facts || isRefused || !isMeant(subject)) return [];
    return "inShort" in facts ? `- {"tool":"${tool}",…}: ${facts.inShort}` : `- ${JSON.stringify({ tool, ...facts.example })}: ${facts.guide}`;
  });
}
