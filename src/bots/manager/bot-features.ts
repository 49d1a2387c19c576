import type { BotRecord } from "./bot-records.ts";

export const usualFeature = "Autonomous AI Workflow & Custom Tools";
export const criticFeature = "Autonomous Critic-Actor State Machine + STATE.md Memory";

/** What sets the bot apart from any other new one. */
export function ownFeatures({ customFeatures }: Pick<BotRecord, "customFeatures">): string[] {
  return customFeatures.filter((feature) => feature !== usualFeature && feature !== criticFeature);
}

/** Without those that only repeat what its prompt says. */
export function featuresBeside(bot: BotRecord): string[] {
  return ownFeatures(bot).filter((feature) => !isToldIn(bot.systemPrompt, feature));
}

export function isToldIn(prompt: string, text: string): boolean {
  return text.trim() !== "" && prompt.includes(text.trim());
}
