/*
 * Seals a bot's blueprint into a base64 text that tells openly what the bot is about and keeps the
 * rest encrypted. Sealing derives an AES key from the installation's secret, which is created at
 * the first sealing. Opening tries the present secret and then the earlier ones, and checks the
 * open part together with the encrypted one. Inspecting a package gives out its description, and a
 * separate operation gives out the prompt.
 */
import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from "node:crypto";
import { z } from "zod";
import type { BotOperations, SealedBotAbout } from "#common/operations/bot-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { botVoiceProfileSchema } from "#common/voice/voice-profile.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { earlierPackageSecretsName, packageSecretName } from "../vault/vault-content.ts";

type Secrets = Pick<VaultOperations, "vaultLoadSettingsSecrets" | "vaultSaveSettingsSecrets">;
type Offered = Pick<BotOperations, "nativeSealDaravor" | "nativeInspectDaravor" | "openSealedBotPrompt">;

/**
 * Missing or wrongly typed fields become empty instead of failing the parse, so an incomplete
 * blueprint can still be sealed and opened.
 */
const text = z.string().catch("");
const texts = z.array(z.string()).catch([]);
const blueprintSchema = z.object({
  id: text, name: text, icon: text, category: text, shortDescription: text, customFeatures: texts, trustedUrls: texts, authorHandle: text, systemPrompt: text, criticRules: text,
  facePresetId: text, voiceProfile: botVoiceProfileSchema.optional().catch(undefined),
});
const aboutSchema = z.object({
  botId: text, botName: text, icon: text, category: text, description: text, customFeatures: texts, trustedUrls: texts, author: text,
});
/** `about` can be read by everybody, but not changed. */
const packageSchema = z.object({ version: z.literal(1), about: z.string(), salt: z.string(), nonce: z.string(), tag: z.string(), sealed: z.string() });

const damaged = "Invalid or tampered .daravor package.";

/** Bots that are handed on without their prompt being read. */
export function sealedPackageFamily(secrets: Secrets): () => Offered {
  /** Of this installation; the owner can take it to another one. */
  async function secret(): Promise<string> {
    // The first sealing creates the secret and waits until it is stored before using it. A package
    // sealed with a secret that was not saved could not be opened again.
    const saved = (await secrets.vaultLoadSettingsSecrets())[packageSecretName];
    if (saved) return saved;
    const created = randomBytes(24).toString("base64url");
    await secrets.vaultSaveSettingsSecrets({ [packageSecretName]: created });
    return created;
  }

  async function openPackage(packageText: string): Promise<OpenedPackage> {
    const { [packageSecretName]: own = "", [earlierPackageSecretsName]: earlier = "" } = await secrets.vaultLoadSettingsSecrets();
    // An own secret "C" with earlier ones "A\nB" gives the candidates C, A, B. Empty entries go
    // first, and a secret that doesn't fit gives null, which flatMap turns into nothing. Every
    // candidate is tried, at the cost of one scrypt run each, and the first that fits wins.
    const fitting = [own, ...earlier.split("\n")].filter(Boolean).flatMap((known) => open(packageText, known) ?? []);
    if (fitting[0]) return fitting[0];
    throw new Error(`${damaged} Or it was sealed with another key: yours stands in the settings, under Privacy.`);
  }

  const operations: Offered = {
    nativeSealDaravor: ({ plaintextJson }) => outcomeOf(async () => ({ sealed: seal(plaintextJson, await secret()) })),
    nativeInspectDaravor: ({ encryptedPayload }) => outcomeOf(async () => {
      const { about, blueprint: { facePresetId, voiceProfile } } = await openPackage(encryptedPayload);
      // The prompt and the rules stay behind: besides the open description, just the face and the
      // voice leave the sealed part.
      return { valid: true, metadata: { ...about, facePresetId, voiceProfile } };
    }),
    openSealedBotPrompt: ({ encryptedPayload }) => outcomeOf(async () => {
      const { blueprint } = await openPackage(encryptedPayload);
      // Empty rules stay an empty string, which the filter below drops, so that no heading stands
      // there without rules.
      const rules = blueprint.criticRules && `Rules by which you check your work:\n${blueprint.criticRules}`;
      return { systemPrompt: [blueprint.systemPrompt, rules].filter(Boolean).join("\n\n") };
    }),
  };
  return () => operations;
}

function seal(plaintextJson: string, secret: string): string {
  // Just the description is built from the parsed fields. What gets encrypted is the given text
  // itself, including fields that the schema doesn't know. Text that isn't JSON throws before
  // anything is sealed.
  const { id, name, icon, category, shortDescription, customFeatures, trustedUrls, authorHandle } = blueprintSchema.parse(JSON.parse(plaintextJson));
  const about = JSON.stringify({
    botId: id, botName: name, icon, category, description: shortDescription, customFeatures, trustedUrls, author: authorHandle,
  } satisfies SealedBotAbout);
  // Both are new for each package: GCM must not meet the same key and nonce twice, and the salt
  // gives every package its own derived key.
  const [salt, nonce] = [randomBytes(16), randomBytes(12)];
  // The description enters as additional data, so it is covered by the tag without being
  // encrypted. It travels as a string because opening needs exactly the same bytes, which writing
  // the JSON anew might not give.
  const cipher = createCipheriv("aes-256-gcm", scryptSync(secret, salt, 32), nonce).setAAD(Buffer.from(about));
  const sealed = Buffer.concat([cipher.update(plaintextJson, "utf8"), cipher.final()]);
  // The tag exists only after `final()`, so the line above has to run first.
  const parts = { salt, nonce, tag: cipher.getAuthTag(), sealed };
  const written = Object.fromEntries(Object.entries(parts).map(([part, bytes]) => [part, bytes.toString("base64")]));
  return Buffer.from(JSON.stringify({ version: 1, about, ...written })).toString("base64");
}

interface OpenedPackage {
  about: SealedBotAbout;
  blueprint: z.infer<typeof blueprintSchema>;
}

/** Null where the secret doesn't fit, or the package was changed. */
function open(packageText: string, secret: string): OpenedPackage | null {
  try {
    const { about, ...parts } = packageSchema.parse(JSON.parse(Buffer.from(packageText, "base64").toString("utf8")));
    const bytes = (part: "salt" | "nonce" | "tag" | "sealed") => Buffer.from(parts[part], "base64");
    // The fixed tag length refuses a shortened tag, which would be easier to guess.
    const decipher = createDecipheriv("aes-256-gcm", scryptSync(secret, bytes("salt"), 32), bytes("nonce"), { authTagLength: 16 })
      .setAAD(Buffer.from(about)).setAuthTag(bytes("tag"));
    // `final()` throws if the key, the description, the tag or the encrypted bytes don't belong
    // together, so nothing is parsed before the check has passed.
    const plaintext = Buffer.concat([decipher.update(bytes("sealed")), decipher.final()]).toString("utf8");
    return { about: aboutSchema.parse(JSON.parse(about)), blueprint: blueprintSchema.parse(JSON.parse(plaintext)) };
  } catch {
    return null;
  }
}
