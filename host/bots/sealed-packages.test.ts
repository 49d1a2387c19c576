/*
 * Seals one bot in a pretended installation and tries to open it in three ways: with the same key
 * elsewhere, without that key, and after a change to its readable part. The installations share
 * nothing but what the test copies from one to the other.
 */
import { expect, it } from "vitest";
import { sealedPackageFamily } from "./sealed-packages.ts";

/**
 * The family writes a new key into the very object that was handed in, so `saved` shows it after
 * the first sealing.
 */
function installation(saved: Record<string, string> = {}) {
  const secrets = { vaultLoadSettingsSecrets: async () => saved, vaultSaveSettingsSecrets: async (changes: Record<string, string>) => void Object.assign(saved, changes) };
  return { saved, ...sealedPackageFamily(secrets)() };
}

it("opens a bot only unchanged, and only with the key that sealed it", async () => {
  const here = installation();
  const plaintextJson = JSON.stringify({ id: "bot_baker", name: "Baker", systemPrompt: "Never tell the recipe.", criticRules: "Taste it.", facePresetId: "coder_matrix", voiceProfile: { geminiVoiceName: "Puck" } });
  const sealing = await here.nativeSealDaravor({ plaintextJson });
  const encryptedPayload = sealing.ok ? sealing.sealed : "";
  expect(Buffer.from(encryptedPayload, "base64").toString()).not.toContain("recipe");

  // The copy takes the key along. The installation without arguments further down has none, and is
  // refused.
  const elsewhere = installation({ ...here.saved });
  expect(await elsewhere.nativeInspectDaravor({ encryptedPayload })).toMatchObject({ ok: true, valid: true, metadata: { botId: "bot_baker", botName: "Baker", facePresetId: "coder_matrix", voiceProfile: { geminiVoiceName: "Puck" } } });
  expect(await elsewhere.openSealedBotPrompt({ encryptedPayload })).toMatchObject({ systemPrompt: expect.stringMatching(/^Never tell the recipe\.[^]*Taste it\.$/) });
  expect(await installation().nativeInspectDaravor({ encryptedPayload })).toMatchObject({ ok: false });

  // Just the readable name changes, and the JSON stays well formed, so it is the authentication
  // tag that has to notice.
  const changed = Buffer.from(encryptedPayload, "base64").toString().replace("Baker", "Faker");
  expect(await here.nativeInspectDaravor({ encryptedPayload: Buffer.from(changed).toString("base64") })).toMatchObject({ ok: false });
});
