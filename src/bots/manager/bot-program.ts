/*
 * Makes the record of a new bot, merges further teaching into an existing one, and writes and
 * reads the text of its STATE.md. Nothing here changes a record in place or stores it: callers get
 * a new record, a part to spread into one, or a new text. Making and upgrading share the same
 * helpers, so both give the bot the critic feature and derive its routine alike. The memory
 * functions depend on each other's wording: what the first memory contains is recognised later as
 * nothing learned.
 */
import { localDay } from "#common/text/local-day.ts";
import { criticFeature, usualFeature } from "./bot-features.ts";
import type { BotProgram } from "./bot-manager-types.ts";
import type { BotRecord } from "./bot-records.ts";
import { completeSteps } from "./checklist.ts";
import { joinUnique } from "./join-unique.ts";

/**
 * Upgrading compares a bot's description with this text to tell whether it is still the generated
 * one, so the result must depend on the name alone.
 */
const usualDescription = (name: string) => `Custom specialist bot programmed by Vyra Bot for ${name}.`;
/**
 * Joins taught prompts to the first one and is also where isInPrompt splits them. With another
 * wording, prompts joined earlier would no longer come apart, and a repeated text would be added
 * again.
 */
const addition = "\n\nADDITIONAL PROGRAMMED CAPABILITIES:\n";
/** What the model is told with every request anyway. */
export const defaultCriticRules = [
  "1. PLAN-ACT-VERIFY STATE MACHINE: Break multi-step tasks into a checklist (set_task_checklist) and execute strictly one micro-step at a time.",
  "2. BEFORE/AFTER DOM REFLECTION: After every click or type, verify whether the URL, DOM elements, or toast notifications changed before marking a step done.",
  "3. ANTI-LOOP BREAKER: Never click the exact same #ID more than twice if the page did not change; scroll, inspect_devtools, or use an alternative selector.",
  "4. PERSISTENT STATE.MD MEMORY: Record newly discovered URLs, selectors, IDs, or quirks in STATE.md (update_state_md) so you never forget them.",
].join("\n");

/**
 * Empty texts count as missing and get the default, whereas an explicit false for pinning or
 * system execution is kept.
 */
export function newBot(id: string, program: BotProgram): BotRecord {
  const { name, newFeatures, trustedUrls = [] } = program;
  // An empty list is treated like none, so a new bot has at least one feature besides the
  // critic's.
  const features = newFeatures?.length ? newFeatures : [usualFeature];
  return {
    id,
    name,
    icon: program.icon || "🤖",
    badge: program.badge || "Self-Programmed Bot",
    category: program.category || "custom",
    shortDescription: program.shortDescription || usualDescription(name),
    personalityId: program.personalityId || "witty_cofounder",
    systemPrompt:
      program.systemPrompt
      || `You are the ${name} specialist bot programmed by Vyra Bot. Follow all custom features, Critic verification rules, and STATE.md working memory accurately.`,
    customFeatures: joinUnique(features, [criticFeature]),
    trustedUrls: [...trustedUrls],
    pinnedToSidebar: program.pinnedToSidebar ?? true,
    isOfficial: false,
    allowSystemExecution: program.allowSystemExecution ?? false,
    bountyStatus: "none",
    isSelfProgrammed: true,
    ...originOf(program),
    stateMarkdown: program.stateMarkdown || firstMemory(name, trustedUrls),
    criticRules: program.criticRules || defaultCriticRules,
    autonomousChecklist: completeSteps(program.autonomousChecklist ?? []),
    ...routineOf(program.autonomousChecklist),
    updatedAt: Date.now(),
  };
}

/** Teaches a bot more; nothing that it knew is lost. */
export function upgradedBot(bot: BotRecord, program: BotProgram): BotRecord {
  const { name, systemPrompt, stateMarkdown, autonomousChecklist } = program;
  // The old record is spread first, so its id, face, voice and whatever else is not named below
  // survive. Prompt, features, addresses and memory grow; icon, badge and rules are replaced only
  // by a non-empty value. A description is rewritten for the new name only if it was the generated
  // one.
  return {
    ...bot,
    name,
    icon: program.icon || bot.icon,
    badge: program.badge || bot.badge,
    shortDescription: program.shortDescription || (bot.shortDescription === usualDescription(bot.name) ? usualDescription(name) : bot.shortDescription),
    personalityId: program.personalityId || bot.personalityId,
    systemPrompt: systemPrompt && !isInPrompt(bot, systemPrompt)
      ? `${bot.systemPrompt}${addition}${systemPrompt}`
      : bot.systemPrompt,
    customFeatures: joinUnique(bot.customFeatures, program.newFeatures, [criticFeature]),
    trustedUrls: joinUnique(bot.trustedUrls, program.trustedUrls),
    pinnedToSidebar: program.pinnedToSidebar ?? true,
    isSelfProgrammed: true,
    ...originOf(program),
    allowSystemExecution: program.allowSystemExecution ?? bot.allowSystemExecution ?? bot.isOfficial,
    stateMarkdown: stateMarkdown
      ? `${bot.stateMarkdown || `# ${name} — STATE.md`}\n- ${stateMarkdown}`
      : bot.stateMarkdown,
    criticRules: program.criticRules || bot.criticRules || defaultCriticRules,
    autonomousChecklist: autonomousChecklist ? completeSteps(autonomousChecklist) : bot.autonomousChecklist,
    ...routineOf(autonomousChecklist),
    hasMarketUpdate: true,
    marketUpdateReason: "Bot blueprint updated in Bot Market — click Update in Left Menu to reload UI",
  };
}

/** Once a bot holds words of others, it keeps them. */
export function originOf({ hasReadOutside = false }: Pick<BotProgram, "hasReadOutside">): Pick<BotRecord, "hasReadOutside"> {
  // Gives no key rather than false, since a false spread over the old record would erase a mark
  // set earlier.
  return hasReadOutside ? { hasReadOutside: true } : {};
}

/** Each task puts steps of its own into the bot's checklist: what it was taught outlasts them here. */
export function routineOf(steps: BotProgram["autonomousChecklist"] = []): Pick<BotRecord, "routine"> {
  // Steps without text are dropped here, while completeSteps would name them by their number. "Mix
  // the dough" with the verification "smooth" becomes "Mix the dough (smooth)".
  const routine = steps.flatMap(({ step = "", verification }) => (step ? [verification ? `${step} (${verification})` : step] : []));
  // Without any usable step the key is left out, so an upgrade that teaches no steps keeps the
  // earlier routine.
  return routine.length > 0 ? { routine } : {};
}

export function withCriticRules(bot: BotRecord, criticRules: string): BotRecord {
  // The rules are replaced as a whole, not added to; the feature is joined so that it is not
  // listed twice.
  return { ...bot, criticRules, customFeatures: joinUnique(bot.customFeatures, [criticFeature]) };
}

/** Adds a line with its time to the bot's working memory, below the day's heading. */
export function withNote({ name, stateMarkdown }: BotRecord, note: string): string {
  // Read once, so that heading and time belong to the same moment even around midnight.
  const now = new Date();
  const day = `## ${localDay(now)}`;
  const memory = stateMarkdown || memoryHeading(name);
  // Only the last day heading counts, since notes go to the end. The first note of a day adds its
  // heading, the second finds it there and adds just its line.
  const latestDay = memory.match(/^## \d{4}-\d\d-\d\d$/gm)?.at(-1);
  // One bullet at the start of the note is removed, because the line brings its own: "- Tea sold
  // out" at 10:30 becomes "- [10:30] Tea sold out".
  return `${memory}${latestDay === day ? "" : `\n${day}`}\n- [${now.toTimeString().slice(0, 5)}] ${note.replace(/^[-•]\s*/, "")}`;
}

export function withHeading({ name }: BotRecord, text: string): string {
  // A heading of any level at the very start is enough; a blank before it is not, and then the
  // usual heading is added.
  return text.startsWith("#") ? text : `${memoryHeading(name)}\n${text}`;
}

/** Whether a text tells what the bot's prompt does: who makes a bot with one sentence has it as description, feature and prompt. */
export function isInPrompt({ systemPrompt }: BotRecord, text: string): boolean {
  // Compares whole parts, apart from blanks around them: a sentence from the middle of a longer
  // part does not count as being in the prompt.
  return systemPrompt.split(addition).some((part) => part.trim() === text.trim());
}

/**
 * Gives the memory without the lines that firstMemory wrote, or an empty text if only headings and
 * blank lines remain. Notes from withNote begin with "- [" and so pass the filter.
 */
export function learnedBy({ stateMarkdown = "" }: BotRecord): string {
  const lines = stateMarkdown.split("\n").filter((line) => !/^- (?:Created: |Trusted URLs: |Learned Facts & Selectors: \()/.test(line));
  return lines.some((line) => line.trim() && !line.startsWith("#")) ? lines.join("\n") : "";
}

/**
 * The beginnings of these lines are matched by the pattern in learnedBy. Changed only here, they
 * would pass as something the bot has learned.
 */
function firstMemory(name: string, trustedUrls: readonly string[]): string {
  return [
    memoryHeading(name),
    `- Created: ${new Date().toISOString()}`,
    `- Trusted URLs: ${trustedUrls.join(", ") || "Any"}`,
    "- Learned Facts & Selectors: (Updated automatically as this bot works)",
  ].join("\n");
}

function memoryHeading(name: string): string {
  return `# ${name} — Persistent Working Memory (STATE.md)`;
}
