import { itemsIn } from "#common/text/entries-in.ts";
import { featuresBeside, isToldIn, ownFeatures } from "./bot-features.ts";
import { defaultCriticRules, learnedBy, withCriticRules, withHeading } from "./bot-program.ts";
import type { BotRecord } from "./bot-records.ts";

/** What a bot is told with each of its tasks, as its owner reads and rewrites it. Lists have an entry a line. */
export interface BotDuties {
  prompt: string;
  features: string;
  routine: string;
  rules: string;
  notes: string;
}

export function dutiesOf(bot: BotRecord): BotDuties {
  const { systemPrompt, routine = [], criticRules = "", sealedDaravorBase64 } = bot;
  return {
    prompt: systemPrompt.trim(),
    features: featuresBeside(bot).join("\n"),
    routine: routine.join("\n"),
    rules: criticRules === defaultCriticRules ? "" : criticRules,
    // Those in a package are its maker's.
    notes: sealedDaravorBase64 ? "" : learnedBy(bot),
  };
}

/** What the owner has changed since he began to read. The bot may have gone on noting things: those stay. */
export function correctionOf(before: BotDuties, corrected: BotDuties, now: BotDuties): Partial<BotDuties> {
  const changed: Partial<BotDuties> = Object.fromEntries(Object.entries(corrected).filter(([name, text]) => text !== before[name as keyof BotDuties]));
  const added = now.notes.startsWith(before.notes) ? now.notes.slice(before.notes.length) : "";
  return changed.notes === undefined ? changed : { ...changed, notes: `${changed.notes}\n${added.trim()}`.trim() };
}

/** Changes only what is given. */
export function withDuties(bot: BotRecord, { prompt, features, routine, rules, notes }: Partial<BotDuties>): BotRecord {
  const own = ownFeatures(bot);
  const usual = bot.customFeatures.filter((feature) => !own.includes(feature));
  const corrected: BotRecord = {
    ...bot,
    ...(routine !== undefined && { routine: itemsIn(routine) }),
    ...(notes !== undefined && { stateMarkdown: notes.trim() ? withHeading(bot, notes.trim()) : "" }),
    ...(features !== undefined && { customFeatures: [...usual, ...own.filter((feature) => isToldIn(bot.systemPrompt, feature)), ...itemsIn(features)] }),
  };
  const checked = rules === undefined ? corrected : withCriticRules(corrected, rules.trim() || defaultCriticRules);
  return prompt === undefined ? checked : withPrompt(checked, prompt.trim());
}

/** Whoever makes a bot with one sentence has it as its description and as a feature, too: there, the old one would still hold. */
function withPrompt(bot: BotRecord, systemPrompt: string): BotRecord {
  const { customFeatures, shortDescription, systemPrompt: before } = bot;
  const isOutdated = (text: string) => isToldIn(before, text) && !isToldIn(systemPrompt, text);
  return {
    ...bot,
    systemPrompt,
    customFeatures: customFeatures.filter((feature) => !isOutdated(feature)),
    shortDescription: isOutdated(shortDescription) ? systemPrompt : shortDescription,
    // No refresh from the market replaces it.
    isSelfProgrammed: true,
  };
}
