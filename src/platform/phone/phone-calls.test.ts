// @vitest-environment happy-dom
import { createHmac, createHash } from "node:crypto";
import { afterEach, expect, test, vi } from "vitest";
import { requestBiometricApproval } from "./biometric-approval.ts";
import { registerCompanionPush } from "./companion-push.ts";

// Both outlast a test: a bridge or fake clock left behind would change the next one.
afterEach(() => {
  delete window.VyraAndroidBridge;
  vi.useRealTimers();
});

const answer = (detail: unknown) => dispatchEvent(new CustomEvent("vyra-biometric-result", { detail }));

test("each approval waits for its own answer, and gets one", async () => {
  expect(await requestBiometricApproval("Unlock", "")).toEqual({ approved: true, method: "owner_fallback" });

  // The fake clock has to be in place before the calls, as each sets its timeout when it is made.
  vi.useFakeTimers();
  const asked = new Map<string, string>();
  window.VyraAndroidBridge = { promptBiometricApproval: (id, title) => void asked.set(title, id) };
  // Each call runs up to its first wait at once, so all three listen and have put their ids in
  // `asked` before the next line.
  const results = Promise.all(["yes", "no", "late"].map((title) => requestBiometricApproval(title, "")));
  answer(null);
  answer({ requestId: "another", approved: true });
  // An answer without an error text counts as cancelled. It comes before the one for "yes": ids,
  // not order, pair answers with calls.
  answer({ requestId: asked.get("no"), approved: false });
  answer({ requestId: asked.get("yes"), approved: true });
  // The first answer has settled this call, so a second one changes nothing.
  answer({ requestId: asked.get("yes"), approved: false });
  // This is the default limit. Only "late" is still open; it gets null, which becomes the timeout
  // error.
  vi.advanceTimersByTime(30_000);
  answer({ requestId: asked.get("late"), approved: true });
  expect(await results).toEqual([
    { approved: true, method: "android_biometric" },
    { approved: false, method: "denied", error: "biometric_cancelled" },
    { approved: false, method: "denied", error: "biometric_timeout" },
  ]);

  window.VyraAndroidBridge = { promptBiometricApproval: () => { throw new Error("no sensor"); } };
  expect(await requestBiometricApproval("Unlock", "")).toMatchObject({ approved: false, error: "no sensor" });
});

test("the phone's token is registered, signed with the pairing's secret", async () => {
  const secret = "AB".repeat(32);
  const fetch = vi.fn(async (_address: string, _request: RequestInit) => new Response());
  const pairing = { workerOrigin: "https://relay.test//", roomId: "room 1", pairingSecretHex: secret, fetch: fetch as unknown as typeof globalThis.fetch };
  const saveMissionPairingForWatch = vi.fn();
  window.VyraAndroidBridge = { saveMissionPairingForWatch, getFcmToken: () => " token " };

  expect(await registerCompanionPush(pairing)).toEqual({ syncedNativePrefs: true, fcmRegistered: true, fcmToken: "token" });
  // The watch gets the address as given; only the relay call drops the trailing slashes.
  expect(saveMissionPairingForWatch).toHaveBeenCalledWith("https://relay.test//", "room 1", secret);
  const [address, request] = fetch.mock.calls[0] ?? [];
  expect(address).toBe("https://relay.test/v1/mission/fcm-register?room=room%201");
  const sent = JSON.parse(String(request?.body)) as Record<string, string>;
  // The room isn't in the body: it travels in the address and inside the signed message.
  expect(Object.keys(sent)).toEqual(["deviceToken", "platform", "deviceLabel", "timestampMs", "nonce", "signatureHex"]);
  const hash = createHash("sha256").update("token").digest("hex");
  // Put together again with Node's own crypto, from the time and nonce that were sent and the
  // trimmed token.
  const message = `${sent["timestampMs"]}.${sent["nonce"]}.fcm:room 1:${hash}`;
  expect(sent["signatureHex"]).toBe(createHmac("sha256", Buffer.from(secret, "hex")).update(message).digest("hex"));

  // With 63 digits building the payload throws, which becomes false before `fetch` is reached.
  expect(await registerCompanionPush({ ...pairing, pairingSecretHex: "a".repeat(63) })).toMatchObject({ fcmRegistered: false });
  window.VyraAndroidBridge = { saveMissionPairingForWatch };
  expect(await registerCompanionPush(pairing)).toEqual({ syncedNativePrefs: true, fcmRegistered: false });
  expect(fetch).toHaveBeenCalledOnce();
});
