/*
 * Changes how a bot comes across and gives it a voice, from values as a model writes them. Both
 * handlers drop empty values, check the rest against a schema and settle on the bot, and only then
 * let botManager write. Whatever fails on the way ends as a text for the model, with nothing
 * changed.
 */
import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { nameToken } from "#common/text/name-token.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { withoutNothing } from "#conversation/protocol/without-nothing.ts";
import { accentDialectOptions } from "#voice/catalogue/accents.ts";
import { elevenLabsVoiceIdIn } from "#voice/catalogue/elevenlabs-voices.ts";
import { kokoroVoiceOptions } from "#voice/catalogue/kokoro-voices.ts";
import { speechImpedimentOptions } from "#voice/catalogue/speech-impediments.ts";
import { geminiVoicePersonaTable } from "#voice/catalogue/voice-personas.ts";
import { botToChange, textIn } from "./changed-bot.ts";
import { number } from "./entry-values.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/**
 * Both ends are allowed. Text is read as a number first, so "30 %" passes as 30, while 300 is
 * refused.
 */
const level = number.pipe(z.number("a number from 0 to 100 belongs here").min(0).max(100));
/**
 * Compares by nameToken on both sides and returns the listed spelling: "Irish lilt" becomes
 * "irish_lilt". A miss lists every name there is, so the model can choose from them in its next
 * call.
 */
const oneOf = (kind: string, names: readonly string[]) =>
  z.string().transform((written, context) => {
    const known = names.find((name) => nameToken(name) === nameToken(written));
    if (known) return known;
    context.addIssue({ code: "custom", message: `there is no ${kind} "${written}", only ${names.join(", ")}` });
    // The issue above has already failed the value; this only keeps the return type a string.
    return z.NEVER;
  });

const manner = { speed: level, pitch: level, accent: oneOf("accent", accentDialectOptions.map(({ id }) => id)) };

const traitsSchema = z.object({
  flirtiness: level, sass: level, energy: level, empathy: level, humor: level,
  // It stands in every later prompt.
  defaultMood: z.string().regex(/^[\p{L}_ -]{2,30}$/u, "a mood is one or two words"),
  femininity: level, masculinity: level, breathinessLevel: level, accentIntensity: level, impedimentIntensity: level,
  ...manner,
  speechImpediments: z.preprocess(entriesIn, z.array(oneOf("speech impediment", speechImpedimentOptions.map(({ id }) => id)))),
}).partial();

/**
 * The ElevenLabs id is read out of the text first, and if none is found the whole call is refused.
 */
const voiceSchema = z.object({
  ...manner,
  engine: oneOf("engine", ["gemini", "kokoro", "elevenlabs", "f5tts", "system"]),
  geminiVoiceName: oneOf("Gemini voice", geminiVoicePersonaTable.map(({ geminiVoiceName }) => geminiVoiceName)),
  kokoroVoiceId: oneOf("local voice", kokoroVoiceOptions.map(({ id }) => id)),
  elevenlabsVoiceId: z.string().transform(elevenLabsVoiceIdIn).refine(Boolean, "that is no voice of ElevenLabs"),
}).partial();

export const adjustBotTraits: ExtendedTool = async (action, { logActivity, signal, task }) => {
  // The schema strips keys it doesn't know, such as tool and botId. What is left are just the
  // traits, which the count below and the answer rely on.
  const { data: change, error } = traitsSchema.safeParse(withoutNothing(action));
  if (error) return wrongValue(action, error);
  if (Object.keys(change).length === 0) return '⚠️ adjust_bot_traits needs a trait, such as "sass": 30.';
  const bot = botToChange(action, task);
  if (typeof bot === "string") return bot;
  signal.throwIfAborted();
  await botManager.updateBotTraitsAndMood(bot.id, change);
  logActivity(action.tool, `Changed how "${bot.name}" comes across`);
  return `✅ Changed for ${bot.icon} "${bot.name}": ${Object.entries(change).map(([trait, value]) => `${trait} ${String(value)}`).join(", ")}.`;
};

export const createBotVoice: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { data: voice, error } = voiceSchema.safeParse(withoutNothing(action));
  if (error) return wrongValue(action, error);
  const description = textIn(action, "description");
  // Either a description or one valid setting is enough.
  if (!description && Object.keys(voice).length === 0) return '⚠️ create_bot_voice needs a "description" of the voice.';
  const bot = botToChange(action, task);
  if (typeof bot === "string") return bot;
  signal.throwIfAborted();
  // The answer is built from the profile that was installed, not from what was asked for.
  const { voiceProfile: { engine, geminiVoiceName, kokoroVoiceId, elevenlabsVoiceId } } = await botManager.createAndInstallVoiceForBot(bot.id, description, voice);
  // Engines without a named voice, such as "system", find nothing here and are told alone.
  const name = { kokoro: kokoroVoiceId, elevenlabs: elevenlabsVoiceId, gemini: geminiVoiceName }[engine ?? ""];
  logActivity(action.tool, `Gave "${bot.name}" a voice`);
  return `✅ ${bot.icon} "${bot.name}" has a voice of its own now: ${[engine, name].filter(Boolean).join(", ")}.`;
};

/**
 * Only the first issue is told, led by the path of its parameter, as in "accent: there is no
 * accent …".
 */
function wrongValue({ tool }: AgentAction, { issues: [issue] }: z.ZodError): string {
  return `⚠️ ${tool} changed nothing: ${issue?.path.join(".")}: ${issue?.message}.`;
}
