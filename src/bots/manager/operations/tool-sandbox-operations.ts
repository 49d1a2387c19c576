/*
 * Decides whether a bot may use tools that reach the system or the browser, and words the refusal
 * if not. A bot on record passes when it is marked official, has been allowed system execution, or
 * has the id of a bot in the official catalogue. The state is asked for at each call, so nothing
 * is remembered here between two questions.
 */
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { ToolSandboxOperations } from "../bot-manager-types.ts";
import { officialBotCatalogue } from "../../catalogue/official-bot-catalogue.ts";

export function createToolSandboxOperations(core: BotManagerCore): ToolSandboxOperations {
  return {
    canBotExecuteSystemOrBrowserTools(botId) {
      const { activeBotId, deletedBotIds } = core.getState();
      const worker = botId?.trim() ?? "";
      // "||" and not "??": a missing or blank id has become "" by now, and it must lead to the
      // active bot.
      const bot = core.find(worker || activeBotId);
      // Its owner may have deleted it for what it does, and its turn still runs.
      if (!bot && deletedBotIds.includes(worker)) return { allowed: false, botName: "", reason: deletedReason };
      if (!bot) return { allowed: true, botName: "Vyra Bot" };
      const { id, name, isOfficial, allowSystemExecution } = bot;
      const allowed = isOfficial || allowSystemExecution || officialBotCatalogue.some((official) => official.id === id);
      return allowed ? { allowed, botName: name } : { allowed: false, botName: name, reason: refusalFor(name) };
    },
  };
}

/**
 * Declared below its use, which works because the method reads it only when called, after the
 * module has loaded.
 */
const deletedReason = "🔒 **Runtime Tool Sandbox Guard**: the owner has deleted this bot while it worked, so it may use safe tools only.";

function refusalFor(name: string): string {
  return `🔒 **Runtime Tool Sandbox Guard**: "${name}" is a custom/non-official bot blueprint and is sandboxed to safe tools (chat, voice, image, STATE.md memory, and task checklists). To allow "${name}" to run local scripts, write code files, access the encrypted credential vault, or provision Telnyx/payroll actions, turn on **"May run programs and sign in by itself"** in its menu, in **Bot Market → My own** or with a right click on the bot.`;
}
