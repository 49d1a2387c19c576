import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { sandboxOf } from "../task/take-task-facts.ts";

export function textIn(action: AgentAction, ...parameters: string[]): string | undefined {
  return actionText(action, ...parameters) || undefined;
}

/** A bot in its sandbox changes none that may do more, for it would leave the sandbox in that one's name. */
export function refuseHigherBot(task: TaskFacts, isMeant: (bot: BotRecord) => boolean): string | undefined {
  const own = sandboxOf(task);
  const mayDoMore = botManager.getState().bots.some((bot) => isMeant(bot) && botManager.canBotExecuteSystemOrBrowserTools(bot.id).allowed);
  return !own.allowed && mayDoMore ? own.reason : undefined;
}

/** Or why none may be changed. Another bot than the one that was meant stays as it is. */
export function botMeantBy(action: AgentAction, task: TaskFacts): BotRecord | string {
  const named = textIn(action, "botId", "target")?.trim().toLowerCase() ?? "active";
  const bot = named === "active"
    ? botManager.resolveTargetBot(task.botId)
    : botManager.getState().bots.find(({ id, name }) => [id, name].some((known) => known.toLowerCase() === named));
  if (!bot) return `⚠️ ${action.tool} changed nothing: there is no bot "${named}".`;
  return refuseHigherBot(task, ({ id }) => id === bot.id) ?? bot;
}
