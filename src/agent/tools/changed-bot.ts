import { botManager } from "#bots/manager/bot-manager.ts";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { toldApart } from "#common/text/meant-by-name.ts";
import { nameToken } from "#common/text/name-token.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { withoutNothing } from "#conversation/protocol/without-nothing.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { sandboxOf } from "../task/take-task-facts.ts";

/** Models also write a longer text as a list of its lines, and "none" for nothing. */
export function textIn(action: AgentAction, ...parameters: string[]): string | undefined {
  const inLines = Object.fromEntries(parameters.map((name) => [name, Array.isArray(action[name]) ? action[name].join("\n") : action[name]]));
  return actionText(withoutNothing({ ...inLines, tool: action.tool }), ...parameters) || undefined;
}

/** A bot in its sandbox changes none that may do more, for it would leave the sandbox in that one's name. */
export function refuseHigherBot(task: TaskFacts, isMeant: (bot: BotRecord) => boolean): string | undefined {
  const own = sandboxOf(task);
  const mayDoMore = botManager.getState().bots.some((bot) => isMeant(bot) && botManager.canBotExecuteSystemOrBrowserTools(bot.id).allowed);
  return !own.allowed && mayDoMore ? own.reason : undefined;
}

/** Or why none may be changed. Another bot than the one that was meant stays as it is. */
export function botMeantBy(action: AgentAction, task: TaskFacts): BotRecord | string {
  const named = textIn(action, "botId", "target")?.trim() ?? "active";
  const bot = named.toLowerCase() === "active" ? botManager.resolveTargetBot(task.botId) : findNamedBot(named);
  return !bot ? noSuchBot(action, named) : refuseHigherBot(task, ({ id }) => id === bot.id) ?? bot;
}

/** The bot that each chat has made or taught last. */
const taughtHere = chatFact("");

export function noteTaughtBot(task: TaskFacts, { id }: BotRecord): void {
  taughtHere.set(task.sessionId, id);
}

/** As `botMeantBy`, for what changes a bot itself: "give him a face" means the one that was just made, and not the one that was asked. */
export function botToChange(action: AgentAction, task: TaskFacts): BotRecord | string {
  const speaking = botManager.resolveTargetBot(task.botId);
  const taught = botManager.getState().bots.find(({ id }) => id === taughtHere.get(task.sessionId));
  if (textIn(action, "botId", "target") || !taught || taught.id === speaking.id) return botMeantBy(action, task);
  return `⚠️ ${action.tool} changed nothing: say in "botId" who is meant, ${escapeOutsideText(`"${taught.name}"`)} or "active" for yourself.`;
}

/** The one that gets a name in place of its own. The studio's assistant keeps its: models also write "active" as they make another bot. */
export function botToRename(action: AgentAction, task: TaskFacts): BotRecord | undefined {
  const named = textIn(action, "botId") ?? "";
  if (named.toLowerCase() !== "active") return findNamedBot(named);
  const speaking = botManager.resolveTargetBot(task.botId);
  return isOwnBot(speaking) ? speaking : undefined;
}

export function noSuchBot({ tool }: AgentAction, named: string): string {
  const names = botsByOwnNames().map(({ name }) => `"${name}"`).join(", ");
  return `⚠️ ${tool} changed nothing: there is no bot "${named}", only ${escapeOutsideText(names)}.`;
}

/** Of two that are called alike, the market's has its id behind its name: the owner means his own. */
function botsByOwnNames(): BotRecord[] {
  const { bots } = botManager.getState();
  const owners = toldApart(bots.filter(({ isOfficial }) => !isOfficial), ({ id }) => id);
  return toldApart(bots, ({ id }) => id).map((bot) => owners.find(({ id }) => id === bot.id) ?? bot);
}

/** By its id or name, else by what alone is called alike: models write "🍵 Tea Bot", as the chats are titled, and owners say "my teabot". */
export function findBot(named: string, shorten = (letters: string) => letters): BotRecord | undefined {
  const bots = botsByOwnNames();
  const wanted = named.trim().toLowerCase();
  const exact = bots.find(({ id, name }) => [id, name].some((known) => known.toLowerCase() === wanted));
  const alike = bots.filter(({ name }) => shorten(lettersOf(name)) === shorten(lettersOf(named)));
  const meant = exact ?? (alike.length === 1 && lettersOf(named) ? alike[0] : undefined);
  return meant && botManager.resolveTargetBot(meant.id);
}

function findNamedBot(named: string): BotRecord | undefined {
  return findBot(named) ?? findBot(named, withoutBot);
}

function lettersOf(name: string): string {
  return nameToken(name.replace(/^\P{L}*(?:the|my|our)\s+/iu, ""));
}

const withoutBot = (letters: string) => letters.replace(/(?<=.)bot$/, "");
