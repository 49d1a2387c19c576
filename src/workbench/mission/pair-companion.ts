import { registerCompanionPush } from "#platform/phone/companion-push.ts";

/** In the phone's app: takes the pairing link, whose key stands behind the "#". Does nothing with one that can't be read. */
export async function pairCompanion(pairUrl: string | undefined, roomId: string | undefined): Promise<void> {
  if (!pairUrl || !roomId || !URL.canParse(pairUrl)) return;
  const { origin, hash } = new URL(pairUrl);
  const pairingSecretHex = (new URLSearchParams(hash.slice(1)).get("key") ?? "").trim().toLowerCase();
  if (!/^[\da-f]{64}$/.test(pairingSecretHex)) return;
  await registerCompanionPush({ workerOrigin: origin, roomId, pairingSecretHex, deviceLabel: "Vyra Bot Companion" });
}
