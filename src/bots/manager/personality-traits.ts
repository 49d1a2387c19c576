import { withoutUndefined } from "#common/without-undefined.ts";
import type { BotRecord } from "./bot-records.ts";

/** How a bot comes across; the numbers go from 0 to 100. */
export interface BotPersonalityTraits {
  flirtiness: number;
  sass: number;
  energy: number;
  empathy: number;
  humor: number;
  defaultMood: string;
}

const kinds: readonly { inId: string[]; category: string; traits: BotPersonalityTraits }[] = [
  {
    inId: ["ps5"], category: "gaming",
    traits: { flirtiness: 65, sass: 70, energy: 90, empathy: 65, humor: 85, defaultMood: "excited" },
  },
  {
    inId: ["trade"], category: "trading",
    traits: { flirtiness: 55, sass: 80, energy: 75, empathy: 50, humor: 65, defaultMood: "sassy" },
  },
  {
    inId: ["receptionist"], category: "receptionist",
    traits: { flirtiness: 35, sass: 15, energy: 55, empathy: 95, humor: 45, defaultMood: "empathetic" },
  },
  {
    inId: ["smart_home"], category: "smarthome",
    traits: { flirtiness: 40, sass: 30, energy: 60, empathy: 80, humor: 50, defaultMood: "happy" },
  },
  {
    inId: ["coder", "zerudoravoz"], category: "coding",
    traits: { flirtiness: 60, sass: 65, energy: 75, empathy: 70, humor: 75, defaultMood: "happy" },
  },
];
const otherwise: BotPersonalityTraits = {
  flirtiness: 80, sass: 55, energy: 70, empathy: 85, humor: 75, defaultMood: "flirty_pro",
};

/** The first kind that fits by id or category. */
function getDefaultTraitsForBot(bot: Pick<BotRecord, "id" | "category">): BotPersonalityTraits {
  const id = bot.id.toLowerCase();
  const category = bot.category.toLowerCase();
  return kinds.find((kind) => kind.category === category || kind.inId.some((part) => id.includes(part)))?.traits ?? otherwise;
}

/** The bot's own traits, each as its kind has it where nobody has changed it. */
export function traitsOf(bot: BotRecord): BotPersonalityTraits {
  return { ...getDefaultTraitsForBot(bot), ...withoutUndefined(bot.voiceProfile?.traits ?? {}) };
}

/** Those that somebody has chosen. Earlier versions kept the usual ones beside them. */
function chosenTraitsOf(bot: BotRecord): Partial<BotPersonalityTraits> {
  const usual = getDefaultTraitsForBot(bot);
  const stored = Object.entries(withoutUndefined(bot.voiceProfile?.traits ?? {}));
  const hasAll = stored.length === Object.keys(usual).length;
  return Object.fromEntries(stored.filter(([trait, value]) => !hasAll || value !== usual[trait as keyof BotPersonalityTraits]));
}

/** For the model. "" for a bot whose traits nobody has changed: its role says enough. */
export function describeTraits(bot: BotRecord): string {
  const { defaultMood, ...levels } = chosenTraitsOf(bot);
  const told = Object.entries(levels).map(([trait, level]) => `${trait} ${level}`);
  return [
    told.length > 0 && `How you come across, from 0 to 100: ${told.join(", ")}.`,
    defaultMood && `Your usual mood: ${defaultMood.replaceAll("_", " ")}.`,
  ].filter(Boolean).join(" ");
}
