import { z } from "zod";
import { createId } from "#common/ids.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { withOwnNames } from "#common/own-names.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { refuseHigherBot, textIn } from "./changed-bot.ts";
import { number } from "./entry-values.ts";
import type { ExtendedTool } from "./extended-tools.ts";

const timerNames = { bossName: ["boss", "name"], attackName: ["attack"], cooldownSec: ["cooldown", "everySec", "interval"], calloutText: ["callout", "text"] };
const timersSchema = z.preprocess(entriesIn, z.array(z.preprocess(withOwnNames(timerNames), z.object({
  bossName: z.string(),
  attackName: z.string(),
  cooldownSec: number.pipe(z.number().min(2).max(3600)),
  warningSecBefore: number.pipe(z.number().min(1)).catch(3),
  weaknessElement: z.string().catch(""),
  calloutText: z.string().optional(),
}).transform((timer) => ({ ...timer, calloutText: timer.calloutText || `${timer.attackName}!` })))));
const guidesSchema = z.array(z.object({ name: z.string(), url: z.url({ protocol: /^https?$/ }) })).optional();

export const buildGameProfile: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const title = textIn(action, "gameTitle")?.trim();
  if (!title) return '⚠️ build_game_profile needs a "gameTitle".';
  const { data: timers = [], error } = timersSchema.safeParse(action.bossTimers);
  if (error) return `⚠️ build_game_profile can't read the "bossTimers": ${z.prettifyError(error)}`;
  const refusal = refuseHigherBot(task, ({ category }) => category === "gaming");
  if (refusal) return refusal;
  const { buildOrUpdateGameProfile } = await botManager.openGameCompanion();
  signal.throwIfAborted();
  const { gameTitle } = await buildOrUpdateGameProfile({
    gameTitle: title,
    characterBuildName: textIn(action, "characterBuildName"),
    damageFormulaRules: textIn(action, "damageFormulaRules"),
    tooltipOcrRules: textIn(action, "tooltipOcrRules"),
    bisDatabaseUrls: guidesSchema.catch(undefined).parse(action.bisDatabaseUrls),
    bossTimers: timers.length > 0 ? timers.map((timer) => ({ ...timer, id: createId("boss", 8) })) : undefined,
  });
  logActivity(action.tool, `Kept a profile of "${gameTitle}"`);
  return `✅ The profile of "${gameTitle}" is kept, and is the active one.${timers.length > 0 ? ' A timer runs only once the owner starts it, in the Bot Market under "Gaming".' : ""}`;
};
