/*
 * Creates, teaches and renames bots on a model's call, and gathers the handlers of the bot tools
 * in one table. A call first settles which bot is meant, and whatever speaks against it comes back
 * as text before anything is written. The writes go through botManager, and the answer tells the
 * model what the bot was told before and which steps or rules have gone. For that comparison the
 * duties have to be read ahead of the first write.
 */
import { z } from "zod";
import { botIdInAddress } from "#bots/apps/app-address.ts";
import { dutiesOf, type BotDuties } from "#bots/manager/bot-duties.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { isInPrompt } from "#bots/manager/bot-program.ts";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { shorten } from "#common/text/shorten.ts";
import type { botToolFacts } from "#common/tools/bot-tools.ts";
import { escapeOutsideText, getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { openBotWorkspaceUi } from "./bot-app-tools.ts";
import { findAndInstallBotFace, generate3dBotFace, generateBotFace } from "./bot-face-tools.ts";
import { adjustBotTraits, createBotVoice } from "./bot-voice-tools.ts";
import { botToChange, botToRename, findBot, noSuchBot, noteTaughtBot, refuseHigherBot, textIn } from "./changed-bot.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { buildGameProfile } from "./game-tools.ts";
import { deleteRecord, queryRecords, upsertRecord } from "./record-tools.ts";
import { withSentenceReplaced } from "./outdated-instruction.ts";
import { stepsSchema } from "./task-tools.ts";
import { linesGone } from "./what-goes/lines-gone.ts";

/**
 * Bounds how much of a bot's prompt is quoted back to the model in one answer.
 */
const longestTold = 2000;

/**
 * Gives an empty string for a bot that isn't the owner's or has no prompt. The caller at the end
 * of programCustomBot also uses that as a test, so that it doesn't ask about a prompt it can't
 * quote.
 */
function toldTo(bot: BotRecord): string {
  return isOwnBot(bot) && bot.systemPrompt ? ` Before, it was told: "${escapeOutsideText(shorten(bot.systemPrompt, longestTold))}".` : "";
}

/** Whoever adds a step seldom knows the others, and nobody would miss them before the bot has left one out. */
function toldGone(before: BotDuties, { id }: Pick<BotRecord, "id">): string {
  // The bot is looked up again by its id, because a caller may pass the record it held before the
  // write.
  const now = dutiesOf(botManager.resolveTargetBot(id));
  // With "Print the labels" before and only "Check the stock" now, the first is told as gone; a
  // step that is still there is not.
  const gone = [...linesGone("its checklist", before.routine, now.routine), ...linesGone("its rules", before.rules, now.rules)];
  return gone.length > 0 ? ` This took the place of ${escapeOutsideText(gone.join("\n"))}\nIf these still hold, call this again with all that does.` : "";
}

/**
 * Takes a list or a text such as "- Answers mail\n- Writes offers". Anything else becomes an empty
 * list instead of failing the whole call.
 */
const textsSchema = z.preprocess(entriesIn, z.array(z.string()).catch([]));

const programCustomBot: ExtendedTool = async (action, { agent, logActivity, signal, task }) => {
  const given = actionText(action, "name", "botName", "title", "target").trim();
  if (!given) return '⚠️ program_custom_bot needs a "name".';
  const namesake = findBot(given);
  // A bot named apart from its new name comes first; without one, the bot that already has the
  // name is taught. If the two differ, as with botId "Bertha" and name "Tea Bot", the rename would
  // take another bot's name and is refused.
  const known = botToRename(action, task) ?? namesake;
  if (namesake && namesake.id !== known?.id) return `⚠️ Nothing was changed: another bot is called "${namesake.name}".`;
  // The stored spelling wins, so teaching "my teabot" doesn't rename "Tea Bot".
  const name = namesake?.name ?? given;
  // No single bot was found, and yet the name is taken, as with two bots called "Max". Going on
  // would make one more of them.
  const isShared = !known && botManager.getState().bots.some((bot) => bot.name.toLowerCase() === name.toLowerCase());
  if (isShared) return noSuchBot(action, name);
  const refusal = refuseHigherBot(task, ({ id }) => id === known?.id);
  if (refusal) return refusal;
  const icon = actionText(action, "icon");
  // Whoever tells all of a bot in its description means it to know that.
  const systemPrompt = textIn(action, "systemPrompt", "prompt", "instructions", "content", "text", "description", "shortDescription", "summary");
  const outdated = known && textIn(action, "replaces");
  // Undefined means that no replacement was asked for, null that the sentence isn't in the prompt,
  // and a text is the whole corrected prompt. Without a new prompt the old sentence is replaced by
  // nothing.
  const corrected = outdated ? withSentenceReplaced(known, outdated, systemPrompt ?? "") : undefined;
  if (known && corrected === null) return `⚠️ Nothing was changed: "replaces" has to be a sentence of what ${known.name} is told, as it stands there.${toldTo(known)}`;
  // The last point at which an abort leaves the bot as it was.
  signal.throwIfAborted();
  const before = known && dutiesOf(known);
  // The corrected prompt is written here, and the call below then gets no systemPrompt, or the new
  // sentence would be handed over a second time.
  if (known && corrected) await botManager.correctBot(known.id, { prompt: corrected });
  // Whether a bot may run programs is the owner's choice, on its card.
  const bot = await botManager.programOrUpgradeBot({
    name,
    id: known?.id,
    icon: /\p{Emoji_Presentation}|\p{Extended_Pictographic}/u.test(icon) ? icon : undefined,
    category: textIn(action, "category"),
    shortDescription: textIn(action, "shortDescription", "description", "summary"),
    systemPrompt: corrected ? undefined : systemPrompt,
    newFeatures: textsSchema.parse(action.newFeatures ?? action.features),
    trustedUrls: textsSchema.parse(action.trustedUrls),
    ...autonomyIn(action),
    hasReadOutside: getUntrustedInputTaint(task.sessionId).hasReadOutside,
    autonomousChecklist: checklistIn(action),
  });
  noteTaughtBot(task, bot);
  // Its app and the tab with that are called like the bot.
  const tab = known && agent.tabs.find(({ url, title }) => botIdInAddress(url) === bot.id && title === `${known.icon} ${known.name}`);
  // The tab was found by the old icon and name, so one with another title keeps it. "🤖 Invoices"
  // becomes "🤖 Berta" once the bot is called that.
  if (tab && known?.name !== bot.name) {
    agent.updateTabUrlAndTitle(tab.id, "", `${bot.icon} ${bot.name}`);
    await botManager.openBotWorkspaceUi(bot.id, { openInDockedBrowser: false });
  }
  logActivity(action.tool, `Programmed the bot "${bot.name}"`);
  const done = known
    ? `The bot "${known.name}" was there already: it keeps what it knew, and has learned this too. Its name:`
    : "Programmed the bot";
  const whereToTalk = known?.id === task.botId
    ? ""
    : ` The owner talks with it in its own chat, ${task.isForOtherDevice ? "under Bots" : "on the left"}. It knows only what stands in its prompt and its notes; here you stay who you are.`;
  // Only text added to an older prompt can contradict it: a new bot has none, a corrected one has
  // lost the old sentence, and a text that is already there adds nothing.
  const mayContradict = known && !corrected && systemPrompt && !isInPrompt(known, systemPrompt);
  const stillHolds = mayContradict && toldTo(known) ? `${toldTo(known)} All of that still holds: if the owner has changed some of it, call this again with that sentence in "replaces".` : "";
  return `✅ ${done} ${bot.icon} "${bot.name}".${whereToTalk}${stillHolds}${before ? toldGone(before, bot) : ""}`;
};

const programBotAutonomy: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { hasReadOutside } = getUntrustedInputTaint(task.sessionId);
  const autonomy = { ...autonomyIn(action), checklist: checklistIn(action), hasReadOutside };
  // An empty checklist has become undefined by now, so it counts as missing here too.
  if (!autonomy.stateMarkdown && !autonomy.criticRules && !autonomy.checklist) {
    return '⚠️ program_bot_autonomy needs a "stateMarkdown", a "checklist" or "criticRules".';
  }
  const target = botToChange(action, task);
  // A string is the message for the model, given when no bot could be settled on.
  if (typeof target === "string") return target;
  signal.throwIfAborted();
  const before = dutiesOf(target);
  const { botName, message } = await botManager.programBotAutonomy(target.id, autonomy);
  logActivity(action.tool, `Programmed the autonomy of "${botName}"`);
  return `✅ ${message}${toldGone(before, target)}`;
};

function autonomyIn(action: AgentAction): { stateMarkdown?: string; criticRules?: string } {
  return { stateMarkdown: textIn(action, "stateMarkdown"), criticRules: textIn(action, "criticRules") };
}

/** An empty one would take away the bot's own. */
function checklistIn(action: AgentAction): z.infer<typeof stepsSchema> | undefined {
  // The second name is read only if the first is null or missing; an empty "checklist" doesn't
  // fall back to it.
  const steps = stepsSchema.parse(action.checklist ?? action.autonomousChecklist);
  return steps.length > 0 ? steps : undefined;
}

export const botTools: HandlersOf<typeof botToolFacts> = {
  program_custom_bot: programCustomBot,
  program_bot_autonomy: programBotAutonomy,
  adjust_bot_traits: adjustBotTraits,
  create_bot_voice: createBotVoice,
  find_and_install_bot_face: findAndInstallBotFace,
  generate_bot_face: generateBotFace,
  generate_3d_bot_face: generate3dBotFace,
  open_bot_workspace_ui: openBotWorkspaceUi,
  db_query_records: queryRecords,
  db_upsert_record: upsertRecord,
  db_delete_record: deleteRecord,
  build_game_profile: buildGameProfile,
};
