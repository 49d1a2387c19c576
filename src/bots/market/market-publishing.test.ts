// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { BrandConfig } from "#settings/brand-config.ts";
import { startGateway, type Gateway } from "../../../tests/world/gateway/gateway-server.ts";
import { createBotManager } from "../manager/bot-manager.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";

/**
 * These are shared by all tests and set anew before each one, while the server and the stubs last
 * for the whole file.
 */
let gateway: Gateway;
let address = "";
let manager: BotManager;
let clerk: BotRecord;
/** What Gemini is asked, by the call's name. */
let asked: string[] = [];
let verdict: { safe: boolean | string; reason: string } = { safe: true, reason: "" };
/** How like the clerk all others are. */
let likeness = 0;

beforeAll(async () => {
  gateway = await startGateway();
  // The getter reads the variable at each call, so a test can take the gateway away by emptying
  // the address.
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockImplementation(() => address);
  // Taken before the stub replaces it; otherwise the stub would call itself for everything that
  // isn't meant for Gemini.
  const fetchReally = globalThis.fetch;
  vi.stubGlobal("fetch", async (wanted: string, options: RequestInit) => {
    if (!wanted.includes("generativelanguage")) return fetchReally(wanted, options);
    // Cuts up to the last colon, which leaves "generateContent" or "embedContent".
    asked.push(wanted.replace(/.*:/, ""));
    if (wanted.endsWith("generateContent")) return Response.json({ candidates: [{ content: { parts: [{ text: JSON.stringify(verdict) }] } }] });
    const isClerk = String(options.body).includes("Clerk");
    // Both vectors have length 1, so their cosine is the likeness itself: with 0.5 the others get
    // about [0.5, 0.866], and the product with [1, 0] is 0.5.
    return Response.json({ embedding: { values: isClerk ? [1, 0] : [likeness, Math.sqrt(1 - likeness ** 2)] } });
  });
});
afterAll(() => gateway.close());

beforeEach(async () => {
  localStorage.clear();
  // Set again each time, because one test empties it.
  address = gateway.address;
  [asked, gateway.requests, likeness, verdict] = [[], [], 0, { safe: true, reason: "" }];
  manager = createBotManager();
  // The prompt holds something that looks like a key, so that a test can see it missing from what
  // is sent.
  clerk = await manager.programOrUpgradeBot({ name: "Clerk", systemPrompt: "My key is sk-proj-abcdefghijklmnopqrstuvwxyz0123456789ABCD" });
});

/**
 * Publishes the clerk with the gateway's next answer laid ready. Without a key Gemini isn't asked,
 * and the gateway's answer alone decides.
 */
async function publish(body: object, { status = 200, key = "" } = {}) {
  gateway.next = { status, body };
  // Success starts a sync that publishing doesn't wait for. The helper waits for its request, or
  // it could turn up among those of a later step.
  const result = await manager.publishBotToCloudMarket(clerk, key, "ann");
  // Then the market is looked at anew.
  if (result.ok) await vi.waitFor(() => expect(gateway.requests.at(-1)?.call).toBe("GET /v1/bot-market/list"));
  return result;
}

test("asks a model first, and gives away neither a bot that it warns of nor one that there is already", async () => {
  // A text instead of a boolean, which must still count as a no.
  verdict = { safe: "false", reason: "It steals" };
  expect(await publish({}, { key: "key" })).toMatchObject({ ok: false, status: "security_blocked", message: "Blocked by gemini-3.5-flash-lite Security Gatekeeper: It steals" });
  verdict = { safe: true, reason: "" };
  // Just above the limit of 0.88. The share is rounded to one decimal of a percent, so 88.01 is
  // told as 88.
  likeness = 0.8801;
  expect(await publish({}, { key: "key" })).toMatchObject({ ok: false, status: "duplicate_blocked", similarityPct: 88 });
  expect(gateway.requests).toEqual([]);
  likeness = 0.5;
  expect(await publish({ ok: true, status: "approved" }, { key: "key" })).toMatchObject({ ok: true, status: "published", similarityPct: 50 });
  // The first request is the publishing itself, since the list is fetched only after it. The
  // embedding is the clerk's own vector.
  expect(gateway.requests[0]?.body).toMatchObject({ bot: { id: clerk.id, author: "ann" }, ipRightsAssigned: true, embedding: [1, 0] });
  expect(JSON.stringify(gateway.requests[0]?.body)).not.toContain("sk-proj");
  // The answer named no quality score, so the usual 92 is stored.
  expect(manager.resolveTargetBot(clerk.id)).toMatchObject({ bountyStatus: "approved", cloudPublished: true, cloudQualityScore: 92, authorHandle: "ann" });

  // Without a gateway publishing must end before Gemini is asked, even though a key is given.
  address = "";
  asked = [];
  expect(await publish({}, { key: "key" })).toMatchObject({ ok: false, status: "error" });
  expect(asked).toEqual([]);
});

test("gives away nothing that the owner stops while it is being checked", async () => {
  const stopping = new AbortController();
  const publishing = manager.publishBotToCloudMarket(clerk, "key", "ann", { signal: stopping.signal });
  // Publishing is still waiting for its first answer here. The search for similar bots swallows
  // the stop, and the check after it gives the message.
  stopping.abort();
  expect(await publishing).toMatchObject({ ok: false, message: "You stopped it. Nothing was published." });
  expect(gateway.requests).toEqual([]);
});

// A duplicate is known by status 409 or by its code, even with status 200, and counts as 89
// percent when no number comes. The last row shows that status 200 alone, without "ok" in the
// body, is no success.
test.each([
  [200, { ok: true, status: "waits" }, { ok: true, status: "pending_review", similarityPct: 0, matchedBotName: "None" }],
  [409, {}, { ok: false, status: "duplicate_blocked", similarityPct: 89, matchedBotName: "Existing Official Bot" }],
  [200, { code: "DUPLICATE_BOT_DETECTED", error: "There is one", similarityPercent: 93 }, { status: "duplicate_blocked", similarityPct: 93, message: "There is one" }],
  [451, { error: "Not allowed" }, { ok: false, status: "security_blocked", message: "Not allowed" }],
  [500, {}, { ok: false, status: "error" }],
  [200, {}, { ok: false, status: "error" }],
])("tells what the gateway makes of a bot: %i %j", async (status, body, outcome) => {
  expect(await publish(body, { status })).toMatchObject(outcome);
  expect(asked).toEqual([]);
});

test("the owner's own bot is offered no update that it wouldn't take, nor a new one what it has, and submissions come without a listing, too", async () => {
  // One listing has the id of the owner's bot and the other is new. The icon in the name and the
  // repeated feature must both be gone afterwards.
  const listings = [clerk.id, "baker"].map((id) => ({ id, name: "🥐 Newest", systemPrompt: "Newest", customFeatures: ["Bakes", "Bakes"] }));
  // The second round meets the baker when it is already there, and the same listing must not look
  // like an update to it.
  for (const _ of [1, 2]) {
    gateway.next = { status: 200, body: { listings } };
    await manager.syncGlobalBotMarketFromCloud();
  }
  expect(manager.resolveTargetBot(clerk.id)).toMatchObject({ name: "Clerk", hasMarketUpdate: false });
  expect(manager.resolveTargetBot("baker")).toMatchObject({ name: "Newest", customFeatures: ["Bakes"], hasMarketUpdate: false });

  // Subscribed only now, so that the earlier rounds don't count: the submission alone has to bring
  // about the call.
  const told = vi.fn();
  manager.subscribe(told);
  gateway.next = { status: 200, body: { listings: [], pendingSubmissions: [{ id: "new" }] } };
  await manager.syncGlobalBotMarketFromCloud();
  expect(told).toHaveBeenCalled();
  expect(manager.getState().pendingBountySubmissions).toHaveLength(1);
});
