import { botToolFacts } from "#common/tools/bot-tools.ts";
import { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import { businessToolFacts } from "#common/tools/business-tools.ts";
import { codeToolFacts } from "#common/tools/code-tools.ts";
import { deviceToolFacts } from "#common/tools/device-tools.ts";
import { directorToolFacts } from "#common/tools/director-tools.ts";
import { gitToolFacts } from "#common/tools/git-tools.ts";
import { knowledgeToolFacts } from "#common/tools/knowledge-tools.ts";
import { machineToolFacts } from "#common/tools/machine-tools.ts";
import { planToolFacts } from "#common/tools/plan-tools.ts";
import { projectToolFacts } from "#common/tools/project-tools.ts";
import { taskToolFacts } from "#common/tools/task-tools.ts";
import type { ToolFacts, ToolGroup, WorkingTool } from "#common/tools/tool-facts.ts";
import { vaultToolFacts } from "#common/tools/vault-tools.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import type { ToolAnswer } from "../browser/actions/step-result.ts";

export type ExtendedTool = (action: AgentAction, context: ExtendedToolContext) => Promise<ToolAnswer>;

/** One for each tool of the group that works. */
export type HandlersOf<Group extends ToolGroup> = Readonly<Record<WorkingTool<Group>, ExtendedTool>>;

type LoadHandlers = () => Promise<Readonly<Record<string, ExtendedTool>>>;

const groups: readonly (readonly [ToolGroup, LoadHandlers?])[] = [
  group(taskToolFacts, async () => (await import("./task-tools.ts")).taskTools),
  group(vaultToolFacts, async () => (await import("./vault-tools.ts")).vaultTools),
  group(projectToolFacts, async () => (await import("./project-tools.ts")).projectTools),
  group(codeToolFacts, async () => (await import("./code-tools.ts")).codeTools),
  group(gitToolFacts, async () => (await import("./git-tools.ts")).gitTools),
  group(botToolFacts, async () => (await import("./bot-tools.ts")).botTools),
  group(machineToolFacts, async () => (await import("./machine-tools.ts")).machineTools),
  group(planToolFacts, async () => (await import("./plan-tools.ts")).planTools),
  group(bridgeToolFacts, async () => (await import("./bridge-tools.ts")).bridgeTools),
  group(directorToolFacts, async () => (await import("./director-tools.ts")).directorTools),
  group(businessToolFacts, async () => (await import("./business-tools.ts")).businessTools),
  group(deviceToolFacts, async () => (await import("./device-tools.ts")).deviceTools),
  group(knowledgeToolFacts, async () => (await import("./knowledge-tools.ts")).knowledgeTools),
];

/** Every tool beyond the browser. Null for a name that none has. */
export async function runExtendedAgentTool(action: AgentAction, context: ExtendedToolContext): Promise<ToolAnswer | null> {
  const { tool } = action;
  const [tools, load] = groups.find(([known]) => Object.hasOwn(known, tool)) ?? [];
  const facts = tools?.[tool];
  if (!facts) return null;
  if ("waitsFor" in facts) return tellWhatIsMissing(tool, facts, context);
  const handlers = await load?.();
  context.signal.throwIfAborted();
  return (await handlers?.[tool]?.(action, context)) ?? null;
}

/**
 * Joins a group with its handlers, and asks for those that are missing. Their file is loaded with the first use: together they
 * would make the studio's first script much longer.
 */
function group<Group extends ToolGroup>(
  tools: Group,
  ...[load]: [WorkingTool<Group>] extends [never] ? [load?: () => Promise<HandlersOf<Group>>] : [load: () => Promise<HandlersOf<Group>>]
): readonly [ToolGroup, LoadHandlers?] {
  return load ? [tools, load] : [tools];
}

/** Never that anything was done. */
function tellWhatIsMissing(tool: string, { waitsFor, instead = "" }: Extract<ToolFacts, { waitsFor: string }>, { logActivity }: ExtendedToolContext): ToolAnswer {
  logActivity(tool, `Not available yet: ${waitsFor}`, { status: "failed" });
  return { outcome: "failed", text: `⚠️ ${tool} isn't available yet: ${waitsFor}. Nothing was done. ${instead}`.trim() };
}
