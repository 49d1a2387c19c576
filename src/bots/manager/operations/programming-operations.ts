/*
 * Creates and changes bots: their program, memory, checklist and duties. A call first settles
 * which bot is meant, then changes its record through the core, and then saves. Text for the
 * memory passes through fitToKeep first. programBotAutonomy builds on the single updates, and the
 * checklist update also serves the chats' tasks.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { botIdPattern } from "#common/net/bot-files.ts";
import { slugOf } from "#common/text/slug-of.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { faceForNewBot } from "../../faces/face-choice.ts";
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotManager, ProgrammingOperations } from "../bot-manager-types.ts";
import { findNamesake, readBotName, type BotRecord } from "../bot-records.ts";
import { newBot, originOf, routineOf, upgradedBot, withCriticRules, withHeading, withNote } from "../bot-program.ts";
import { withDuties } from "../bot-duties.ts";
import { completeSteps, moveSteps, summarizeChecklist } from "../checklist.ts";

const longestSlug = 60;

export function createProgrammingOperations(core: BotManagerCore, manager: BotManager): ProgrammingOperations {
  return {
    async programOrUpgradeBot(request) {
      const named = readBotName(request.name);
      // The name given wins, then that of the bot with the given id, so an upgrade without a name
      // doesn't rename it.
      const name = named.name || core.find(request.id ?? null)?.name || "Custom Specialist Bot";
      const icon = request.icon || named.icon;
      // The icon and the cleaned memory come after the request's fields and so replace them;
      // without a value they are left out.
      const program = { ...request, name, ...(icon && { icon }), ...(request.stateMarkdown && { stateMarkdown: fitToKeep(request.stateMarkdown) }) };
      const id = targetIdOf(program);
      const known = core.find(id);
      // An existing bot is upgraded in place. A new one also gets a face, chosen with the pinned
      // bots in view.
      if (known) core.changeBot(id, (bot) => upgradedBot(bot, program));
      else core.putBot({ ...newBot(id, program), facePresetId: faceForNewBot(program.category, core.getState().bots.filter(({ pinnedToSidebar }) => pinnedToSidebar)) });
      // Needs the record from before the change, as the old title is built from it.
      if (known) renameChats(known, manager.resolveTargetBot(id));
      core.activate(id);
      await core.save();
      return manager.resolveTargetBot(id);
    },

    async updateBotStateMarkdown(target, text, appends = true, hasReadOutside = false) {
      const bot = manager.resolveTargetBot(target);
      const note = fitToKeep(text.trim());
      // If nothing is left after trimming and scrubbing, the memory stays as it is, even when it
      // was to be replaced.
      if (!note) return { ok: false, botName: bot.name, stateMarkdown: bot.stateMarkdown ?? "" };
      const stateMarkdown = appends ? withNote(bot, note) : withHeading(bot, note);
      core.changeBot(bot.id, (current) => ({ ...current, stateMarkdown, ...originOf({ hasReadOutside }) }));
      await core.save();
      return { ok: true, botName: bot.name, stateMarkdown };
    },

    // Without steps the present checklist is kept. A step moves only if both its key and a status
    // are given; with either missing the list is stored as planned.
    async updateBotChecklist(target, steps = [], stepKey = "", status) {
      const { id, name, autonomousChecklist = [] } = manager.resolveTargetBot(target);
      const planned = steps.length > 0 ? completeSteps(steps) : autonomousChecklist;
      const checklist = stepKey && status ? moveSteps(planned, stepKey, status) : planned;
      core.changeBot(id, (bot) => ({ ...bot, autonomousChecklist: checklist }));
      await core.save();
      return { ok: true, botName: name, checklist, summary: summarizeChecklist(name, checklist) };
    },

    async programBotAutonomy(target, { stateMarkdown, checklist, criticRules, hasReadOutside }) {
      // The id is resolved once, so all the writes below reach the same bot even if another
      // becomes active between them.
      const { id, icon, name } = manager.resolveTargetBot(target);
      if (stateMarkdown) await manager.updateBotStateMarkdown(id, stateMarkdown, true, hasReadOutside);
      if (checklist?.length) {
        // The steps are stored as the routine too, apart from the checklist, which changes as they
        // are ticked.
        core.changeBot(id, (bot) => ({ ...bot, ...routineOf(checklist), ...originOf({ hasReadOutside }) }));
        await manager.updateBotChecklist(id, checklist);
      }
      if (criticRules) {
        core.changeBot(id, (bot) => ({ ...withCriticRules(bot, criticRules), ...originOf({ hasReadOutside }) }));
        await core.save();
      }
      const message = `Programmed Autonomous Critic-Actor Brain, STATE.md Working Memory, and Checklist into "${icon} ${name}"!`;
      return { ok: true, botName: name, message };
    },

    async correctBot(botId, duties) {
      const known = core.find(botId);
      if (!known) return;
      // Missing notes stay undefined and are left out, while an empty text is passed on as such.
      const notes = duties.notes && fitToKeep(duties.notes);
      core.changeBot(botId, (bot) => withDuties(bot, { ...duties, ...(notes !== undefined && { notes }) }));
      await core.save();
    },
  };

  // An id of the right form is used even if no bot has it yet; the new bot then takes it. Failing
  // that, a bot of the same name is upgraded, and only then is an id made up.
  function targetIdOf({ id, name }: { id?: string; name: string }): string {
    // It names a folder and an address too, so a model's words won't do.
    if (id && botIdPattern.test(id)) return id;
    return findNamesake(core.getState().bots, name)?.id ?? newIdFor(name);
  }

  /** Names in another script all have the same slug. */
  function newIdFor(name: string): string {
    // A whole sentence as its name would be too long for that of a folder.
    const slug = slugOf(name).slice(0, longestSlug);
    // Four digits in base 36 give 1,679,616 values, one per millisecond, so the ending repeats
    // after about 28 minutes.
    const idAt = (time: number) => `bot_${slug}_${time.toString(36).slice(-4)}`;
    let time = Date.now();
    // Each step goes on by a millisecond until the id is free; otherwise a new bot could take over
    // another one's id.
    while (core.find(idAt(time))) time++;
    return idAt(time);
  }
}

/** Its chats are called like the bot, unless the owner has named them himself. */
function renameChats(known: BotRecord, bot: BotRecord): void {
  // A title is the icon, a space and the name. Only chats of this bot that still have exactly the
  // old title are changed.
  const [before, title] = [known, bot].map(({ icon, name }) => `${icon} ${name}`);
  if (title === undefined || title === before) return;
  chatStore.updateSessions((sessions) => sessions.map((chat) => (chat.botId === bot.id && chat.title === before ? { ...chat, title } : chat)));
}

/** A bot's memory is stored in the clear, and goes to the model with each request: secrets have their place in the vault. */
function fitToKeep(memory: string): string {
  return scrubSensitiveText(memory).scrubbedText;
}
