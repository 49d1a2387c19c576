import { createHash, randomBytes, scrypt } from "node:crypto";
import { promisify } from "node:util";
import { z } from "zod";
import { vaultEntrySchema } from "#common/operations/vault-operations.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { keyBytes, sealText, unsealText } from "./sealed-text.ts";

const shortestPassphrase = 10;
/** Two seconds on a usual computer, for each guess. */
export const usualCost = 2 ** 17;
const deriveKey = promisify<string, Buffer, number, { N: number; r: number; p: number; maxmem: number }, Buffer>(scrypt);
const record = "recovery kit";

const contentSchema = z.object({
  /** The key that has sealed it. */
  key: z.string(),
  entries: z.array(z.object({ entry: vaultEntrySchema, otherIds: z.array(z.string()).readonly(), secret: z.string().nullable() })),
  settingsSecrets: z.record(z.string(), z.string()),
});
/** All that the vault holds, opened. */
export type VaultContent = z.infer<typeof contentSchema>;

const kitSchema = z.object({
  kind: z.literal("vyra-recovery-kit"), version: z.literal(1), createdAt: z.string(), keyFingerprint: z.string(), salt: z.string(), cost: z.number().int().max(2 ** 20), sealed: z.string(),
});

/** By it the owner sees that two kits belong to one vault. */
export function fingerprintOf(key: Buffer): string {
  return createHash("sha256").update("fingerprint").update(key).digest("hex").slice(0, 12);
}

/** A file that opens with the passphrase alone, on any computer. */
export async function makeRecoveryKit(content: VaultContent, vaultKey: Buffer, passphrase: string, cost: number): Promise<string> {
  if (passphrase.trim().length < shortestPassphrase) throw new Error(`Take a passphrase of at least ${shortestPassphrase} characters: whoever finds the file can guess as long as he likes.`);
  const salt = randomBytes(16);
  const sealed = sealText(await keyOf(passphrase.trim(), salt, cost), record, JSON.stringify(content));
  return JSON.stringify({
    kind: "vyra-recovery-kit", version: 1, createdAt: new Date().toISOString(), keyFingerprint: fingerprintOf(vaultKey), salt: salt.toString("base64"), cost, sealed,
  } satisfies z.infer<typeof kitSchema>, null, 2);
}

/** Throws for a wrong passphrase, and for a file that isn't a whole kit. */
export async function openRecoveryKit(bundleJson: string, passphrase: string): Promise<{ content: VaultContent; keyFingerprint: string }> {
  const { data: kit } = kitSchema.safeParse(parseJson(bundleJson));
  if (!kit) throw new Error("This file is no recovery kit, or only a part of one.");
  // A blank that came along when he pasted it must not lock him out. In older kits it counts.
  for (const given of new Set([passphrase.trim(), passphrase])) {
    const text = unsealText(await keyOf(given, Buffer.from(kit.salt, "base64"), kit.cost), record, kit.sealed);
    if (text !== null) return { content: contentSchema.parse(JSON.parse(text)), keyFingerprint: kit.keyFingerprint };
  }
  throw new Error("Invalid passphrase");
}

function keyOf(passphrase: string, salt: Buffer, costOfKit: number): Promise<Buffer> {
  // The same letters can be written in two ways.
  return deriveKey(passphrase.normalize("NFKC"), salt, keyBytes, { N: costOfKit, r: 8, p: 1, maxmem: 256 * costOfKit * 8 });
}
