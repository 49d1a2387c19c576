/*
 * Governs which bots there are, which is active and which stand in the rail. Changes go to the
 * core in small steps, and each operation saves once after the last of them. When the active bot
 * is removed or undocked, leaveRail picks the next. Deletion has two forms: resetting a bot to its
 * beginnings, or removing one of the owner's own with a way back.
 */
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { timeOfChange, type BotManagerCore } from "../bot-manager-core.ts";
import type { RegistryOperations } from "../bot-manager-types.ts";
import { botRecordSchema, isOwnBot, type BotRecord } from "../bot-records.ts";
import { botsToForget, forgetBot } from "../forget-bots.ts";
import { cofounderBot, officialBots } from "../../catalogue/official-bot-catalogue.ts";

export function createRegistryOperations(core: BotManagerCore): RegistryOperations {
  const getActiveBot = () => core.find(core.getState().activeBotId);

  /** When the active bot leaves the rail, another one takes over. */
  const leaveRail = (botId: string) =>
    core.change(({ bots, activeBotId }) => {
      // Only the loss of the active bot calls for another; an inactive one leaves the choice as it
      // is.
      if (activeBotId !== botId) return {};
      const pinned = bots.find((bot) => bot.pinnedToSidebar && bot.id !== botId);
      return { activeBotId: (pinned ?? core.find(cofounderBot.id) ?? bots[0])?.id ?? "" };
    });

  // Filters by identity, so it needs the very record that is in the state. leaveRail comes after
  // the filter, or the removed bot could be picked again as the first of the list. Saving is up to
  // the caller.
  const remove = (bot: BotRecord) => {
    core.change(({ bots }) => ({ bots: bots.filter((other) => other !== bot) }));
    leaveRail(bot.id);
    core.changeDeleted((ids) => [...ids, bot.id], { [bot.id]: timeOfChange(bot) });
  };

  return {
    getActiveBot,

    resolveTargetBot(idOrActive) {
      // Once a bot is deleted, none of the owner's others gets what was meant for it.
      const isNamed = idOrActive !== "" && idOrActive !== "active";
      // There is always an answer: when even the core has no cofounder, the catalogue's record is
      // returned. An unknown name skips the active bot and goes straight to the cofounder.
      return core.find(idOrActive) ?? (isNamed ? undefined : getActiveBot()) ?? core.find(cofounderBot.id) ?? cofounderBot;
    },

    async selectBot(botId, applyPersonality, isForced = false) {
      const bot = core.find(botId);
      // Selecting the active bot once more deselects it; isForced keeps it selected. An unknown
      // bot changes nothing and saves nothing.
      if (!isForced && botId === core.getState().activeBotId) {
        core.change(() => ({ activeBotId: "" }));
      } else if (bot) {
        core.changeBot(botId, welcomed);
        // A bot without a game profile of its own leaves the present one in place.
        core.change(({ activeGameProfileId }) => ({
          activeBotId: botId,
          activeGameProfileId: bot.activeGameProfileId || activeGameProfileId,
        }));
        if (bot.personalityId) applyPersonality?.(bot.personalityId);
      } else return;
      await core.save();
    },

    async setBotConversationId(botId, conversationId) {
      core.changeBot(botId, (bot) => ({ ...bot, conversationId }));
      await core.save();
    },

    // Matches the local list to the computer's: new and changed bots are put in, and those it no
    // longer names are removed. Official bots and the owner's own are never removed here.
    async takeBotsOfComputer(bots) {
      const changed = bots.flatMap(({ id, name, icon, category, shortDescription, facePresetId, pinnedToSidebar }) => {
        const told = { name, icon, category, shortDescription, facePresetId, pinnedToSidebar };
        const known = core.find(id);
        // Only the told fields are compared, so what this device has added to a bot doesn't make
        // it count as changed.
        const isSame = known && Object.entries(told).every(([field, value]) => known[field] === value);
        // Later spreads win: the schema's defaults fill a new record, the known one keeps its
        // local fields, and the told ones replace theirs.
        return isSame ? [] : [{ ...botRecordSchema.parse({ id, name }), ...known, ...told, updatedAt: timeOfChange(known) }];
      });
      // Each new one comes before the others.
      for (const bot of changed.toReversed()) core.putBot(bot);
      const gone = core.getState().bots.filter((bot) => isOfComputer(bot) && !bots.some(({ id }) => id === bot.id));
      for (const bot of gone) remove(bot);
      // An unchanged list, such as a repeated message, costs no save.
      if (changed.length + gone.length > 0) await core.save();
    },

    // The time of change is taken from the bot that is here now, if there is one, not from the
    // record brought back.
    async bringBackBots(bots) {
      // Each new one comes before the others.
      for (const bot of bots.toReversed()) core.putBot({ ...bot, partTimes: undefined, updatedAt: timeOfChange(core.find(bot.id)) });
      if (bots.length > 0) await core.save();
    },

    async dockBotToSidebar(botId) {
      core.changeBot(botId, (bot) => ({ ...bot, pinnedToSidebar: true, isPinnedByPack: undefined, undockedSavedOnSystem: false }));
      await core.save();
    },

    // Unpinned first, then replaced as the active bot if it was that.
    async undockBotFromSidebar(botId) {
      core.changeBot(botId, (bot) => ({ ...bot, pinnedToSidebar: false, undockedSavedOnSystem: true }));
      leaveRail(botId);
      await core.save();
    },

    async deleteBotAndPurgeFiles(botId) {
      // A rejected call becomes an answer with ok false, so the record is reset even if the files
      // couldn't be deleted; the reason is returned as the problem. Without a shell the count is 0
      // and no problem is named.
      const purge = await getShellBridge()?.purgeBotLocalFiles?.(botId).catch(asFailure);
      // The cofounder loses only its traces and keeps its place in the rail, as the others fall
      // back on it.
      core.changeBot(botId, botId === cofounderBot.id ? withoutTraces : startedAnew);
      if (botId !== cofounderBot.id) leaveRail(botId);
      await core.save();
      return {
        deletedDiskFilesCount: purge?.ok ? purge.deletedCount : 0,
        deletedDiskFiles: purge?.ok ? purge.deletedFiles : [],
        ...(purge?.ok === false && { problem: purge.error }),
      };
    },

    // Answers undefined for an unknown bot or one that isn't the owner's own. Otherwise the bot is
    // gone at once, and the caller gets two ways on: restore puts it back, forget makes the
    // deletion final.
    async deleteOwnBot(botId) {
      // Taken before the removal, since restore needs the old order and the old active bot.
      const { bots, activeBotId } = core.getState();
      const bot = core.find(botId);
      if (!bot || !isOwnBot(bot)) return undefined;
      remove(bot);
      botsToForget.update((ids) => [...ids, botId]);
      await core.save();
      return {
        async restore() {
          core.changeDeleted((ids) => ids.filter((id) => id !== botId));
          // With A, B, C and B deleted, its old index 1 puts it back between A and C. The index
          // comes from the old list, the rest from the present state, so later changes to other
          // bots stay.
          core.change((state) => ({ bots: state.bots.toSpliced(bots.indexOf(bot), 0, bot) }));
          core.changeBot(botId, (known) => known);
          // Deletion had made another bot active; that is undone only if this one was active
          // before.
          if (activeBotId === botId) core.change(() => ({ activeBotId }));
          await core.save();
        },
        async forget() {
          // Unless he has brought it in again.
          if (!core.find(botId)) await forgetBot(botId);
        },
      };
    },
  };
}

/** A phone knows no more of these than their names. */
function isOfComputer(bot: BotRecord): boolean {
  return !bot.isOfficial && !isOwnBot(bot);
}

/**
 * Each selection adds 2 points, up to 100: a bot without a score goes from 55 to 57, one at 99 to
 * 100. The pending spoken text stays for consumePendingSpokenAlert.
 */
function welcomed(bot: BotRecord): BotRecord {
  const { affinityScore = 55 } = bot;
  return { ...bot, hasUnreadAlert: false, alertReason: undefined, affinityScore: Math.min(100, affinityScore + 2) };
}

/**
 * Clears face, voice, memory and plan, but keeps name, program, pin and chat. The undefined fields
 * must come after the spread to override it.
 */
function withoutTraces(bot: BotRecord): BotRecord {
  return {
    ...bot,
    avatarDisplayMode: "3d_rig",
    customAvatarUrl: undefined,
    // Its pictures were among the deleted files.
    customFrames: undefined,
    customFacePrompt: undefined,
    voiceProfile: undefined,
    stateMarkdown: undefined,
    routine: undefined,
    autonomousChecklist: undefined,
  };
}

/**
 * An official bot begins again from its catalogue record, with only the market's figures carried
 * over. Any other has no such original and keeps its own program. Both lose their pin, alerts,
 * chat and affinity.
 */
function startedAnew(bot: BotRecord): BotRecord {
  const { cloudPublished, cloudQualityScore, cloudInstallsCount, cloudAuthor } = bot;
  const official = officialBots().find(({ id }) => id === bot.id);
  const marketFields = { cloudPublished, cloudQualityScore, cloudInstallsCount, cloudAuthor };
  return {
    ...withoutTraces(official ? { ...official, ...marketFields } : bot),
    pinnedToSidebar: false,
    undockedSavedOnSystem: false,
    hasUnreadAlert: false,
    alertReason: undefined,
    pendingSpokenAlert: undefined,
    conversationId: undefined,
    affinityScore: undefined,
  };
}
