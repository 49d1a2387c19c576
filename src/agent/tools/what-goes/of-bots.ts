/*
 * Tells which bot a step changes and which of its duties the step would overwrite. The shared
 * helpers in `changed-bot.ts` settle who is meant, and `linesGone` compares the bot's present
 * checklist and rules with what the action brings.
 */
import { dutiesOf } from "#bots/manager/bot-duties.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { botToolFacts } from "#common/tools/bot-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { botToChange, botToRename, findBot } from "../changed-bot.ts";
import { saysAll, type Finder, type FindersOf } from "./finder.ts";
import { linesGone } from "./lines-gone.ts";

/** Without a name, it is the one that speaks. */
const whoChanges: Finder = async ({ action, task }) => {
  // A string in place of a bot means that none was settled on, so nothing is told.
  const bot = botToChange(action, task);
  return typeof bot === "string" ? [] : [`“${bot.name}” is the bot that it changes`];
};

/** A bot has one checklist and one set of rules. */
function dutiesGone(bot: BotRecord, action: AgentAction): string[] {
  const { routine, rules } = dutiesOf(botManager.resolveTargetBot(bot.id));
  // Tested against undefined, so an empty list counts as a new checklist and the old steps are
  // told as lost. They are compared with the whole action as JSON, after a closing remark in
  // brackets is cut off each: "Water (daily)" is looked for as "Water".
  const hasSteps = (action.checklist ?? action.autonomousChecklist) !== undefined;
  return [
    ...(hasSteps ? linesGone("its checklist", routine.replace(/ \(.*\)$/gm, ""), JSON.stringify(action)) : []),
    ...(actionText(action, "criticRules") ? linesGone("its rules", rules, actionText(action, "criticRules")) : []),
  ];
}

export const ofBots: FindersOf<typeof botToolFacts> = {
  async program_custom_bot({ action, task }) {
    const name = actionText(action, "name", "botName", "title", "target").trim();
    // A bot that the step renames goes before one that merely bears the given name.
    const known = botToRename(action, task) ?? findBot(name);
    // With a rename the two names differ, and the sentence also tells the new one.
    return known ? [`there is the bot “${known.name}” already, which learns this, too${known.name === name ? "" : `, and is called “${name}” then`}`, ...dutiesGone(known, action)] : [];
  },
  async program_bot_autonomy(step) {
    const bot = botToChange(step.action, step.task);
    return typeof bot === "string" ? [] : [...(await whoChanges(step)), ...dutiesGone(bot, step.action)];
  },
  adjust_bot_traits: whoChanges,
  create_bot_voice: whoChanges,
  find_and_install_bot_face: whoChanges,
  generate_bot_face: whoChanges,
  generate_3d_bot_face: whoChanges,
  build_game_profile: saysAll,
};
