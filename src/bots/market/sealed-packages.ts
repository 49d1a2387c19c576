/*
 * Turns a bot into a sealed .daravor package and such a package back into a bot; the sealing and
 * checking are done by the native program behind the shell bridge, and without it both end in an
 * error. An export collects the bot's fields in a blueprint and has its JSON sealed. An import
 * builds a record from the metadata that the inspection reports, merges it into an earlier version
 * of the same bot, then stores, activates and saves it through the core. The maker's prompt never
 * gets into the record: systemPrompt starts empty and holds only what the owner adds.
 */
import { botIdPattern } from "#common/net/bot-files.ts";
import type { SealedBotAbout } from "#common/operations/bot-operations.ts";
import { plainly } from "#common/text/plainly.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { timeOfChange, type BotManagerCore } from "../manager/bot-manager-core.ts";
import { isInPrompt } from "../manager/bot-program.ts";
import type { BotRecord } from "../manager/bot-records.ts";

type Exported = { ok: true; sealedBase64: string; fileName: string } | { ok: false; error: string };
type Imported = { ok: true; bot: BotRecord } | { ok: false; error: string };

/** Closes a bot up for another installation. Its pictures stay here. */
export async function exportBotAsSealedDaravor(core: BotManagerCore, botId: string): Promise<Exported> {
  const bot = core.find(botId);
  if (!bot) return { ok: false, error: `Bot "${botId}" not found.` };
  const seal = getShellBridge()?.nativeSealDaravor;
  if (!seal) return { ok: false, error: "The native .daravor packager needs the studio's program on this computer." };
  // Its systemPrompt holds just the owner's additions, so a blueprint made from it would lack the
  // maker's prompt.
  if (bot.sealedDaravorBase64) return { ok: false, error: "A sealed bot is its maker's: pass on the package that it came in." };
  // An undefined field would drop out of the JSON; the empty default keeps criticRules in it.
  const { id, name, icon, badge, category, personalityId, systemPrompt, criticRules = "", trustedUrls } = bot;
  // Everybody who has the package can read these two.
  const shortDescription = isInPrompt(bot, bot.shortDescription) ? "" : bot.shortDescription;
  const customFeatures = bot.customFeatures.filter((feature) => !isInPrompt(bot, feature));
  const { facePresetId, avatarDisplayMode, voiceIdOverride, voiceProfile } = bot;
  const blueprint = {
    id, name, icon, badge, category, shortDescription, personalityId, systemPrompt, criticRules, customFeatures, trustedUrls,
    authorHandle: bot.authorHandle || bot.cloudAuthor || "Vyra Studio Creator",
    facePresetId, avatarDisplayMode, voiceIdOverride, voiceProfile, sealedAt: Date.now(),
  };
  // A rejected call becomes an answer that isn't ok, so the one check below covers both kinds of
  // failure.
  const answer = await seal({ plaintextJson: JSON.stringify(blueprint) }).catch(asFailure);
  if (!answer.ok || !answer.sealed) return { ok: false, error: (!answer.ok && answer.error) || "Failed to seal .daravor package." };
  // "Café Süd!" ends as cafe-sud: the space and the "!" each become a hyphen, and the one at the
  // end is cut off. A name of signs alone leaves nothing, and the id takes its place.
  const slug = plainly(name).replace(/[^a-z\d]+/g, "-").replace(/^-|-$/g, "");
  return { ok: true, sealedBase64: answer.sealed, fileName: `${slug || id}.daravor` };
}

/** Brings a sealed bot in, as one that may use safe tools only. */
export async function importSealedDaravorPackage(core: BotManagerCore, packageText: string): Promise<Imported> {
  const inspect = getShellBridge()?.nativeInspectDaravor;
  if (!inspect) return { ok: false, error: "Native .daravor verification needs the studio's program on this computer." };
  // The trimmed text is both inspected and stored, so blanks around a pasted package make no
  // difference.
  const sealed = packageText.trim();
  const answer = await inspect({ encryptedPayload: sealed }).catch(asFailure);
  if (!answer.ok || !answer.valid) return { ok: false, error: (!answer.ok && answer.error) || "Invalid or tampered .daravor package." };
  const bot = sealedBot(answer.metadata, sealed);
  // The id is built from what the package says, so it is checked before anything reaches the core.
  if (!botIdPattern.test(bot.id)) return { ok: false, error: "Invalid or tampered .daravor package." };
  core.putBot(replacing(core.find(bot.id), bot));
  core.activate(bot.id);
  await core.save();
  return { ok: true, bot };
}

/** Its maker's next version: the owner keeps what he has given and taught the bot, but lets it do more only once he knows it. */
function replacing(known: BotRecord | undefined, next: BotRecord): BotRecord {
  if (!known) return next;
  // The defaults step in only where the owner has set no face or voice; then the package's are
  // used. Fields that a package never sets, such as stateMarkdown, survive because the old record
  // is spread first.
  const { systemPrompt, facePresetId = next.facePresetId, voiceProfile = next.voiceProfile } = known;
  return { ...known, ...next, systemPrompt, facePresetId, voiceProfile, allowSystemExecution: undefined, undockedSavedOnSystem: false, updatedAt: timeOfChange(known) };
}

/** His recordings and pictures lie on his computer, and what Gemini has made belongs to his key. */
const ofItsMaker = {
  referenceAudioUrl: undefined, referenceAudioName: undefined, emotionalAudioClips: undefined, boundFaceId: undefined, isGivenToAll: undefined,
  persistentGeminiVoiceId: undefined,
};

/**
 * The id ties versions together: botId "baker" gives sealed_baker each time, so the next package
 * finds the bot that is there. Without a botId the time stands in, and each import makes a bot of
 * its own. Empty texts count as missing and get the defaults, so an icon of "" becomes the lock.
 */
function sealedBot(about: Partial<SealedBotAbout>, sealedDaravorBase64: string): BotRecord {
  return {
    id: `sealed_${about.botId || Date.now()}`,
    name: about.botName || "Sealed Vyra Bot",
    icon: about.icon || "🔒",
    badge: "🔒 Sealed .daravor",
    category: about.category || "custom",
    shortDescription: about.description || "AES-256-GCM Protected Bot Blueprint",
    personalityId: "custom",
    systemPrompt: "",
    sealedDaravorBase64,
    customFeatures: about.customFeatures?.length ? about.customFeatures : ["AES-256-GCM Sealed IP"],
    trustedUrls: about.trustedUrls ?? [],
    pinnedToSidebar: true,
    authorHandle: about.author || "Verified Creator",
    facePresetId: about.facePresetId || undefined,
    voiceProfile: about.voiceProfile && { ...about.voiceProfile, ...ofItsMaker },
    updatedAt: Date.now(),
  };
}
