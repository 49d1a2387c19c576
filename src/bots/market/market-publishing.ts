/*
 * Takes a bot through its checks to the market and writes the outcome into its record. With a
 * Gemini key, a safety verdict and a comparison with the official bots come before the gateway is
 * asked; without one, the gateway alone judges. Secrets are scrubbed ahead of all that, so models
 * and market get the same copy. Refusals come back as results with a message for the owner.
 * Publishing and reviewing both sync the market afterwards, but only reviewing waits for it.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { auditBotSafetyWithFlashLite, computeEmbeddingVector, cosineSimilarity } from "./gemini-checks.ts";
import { askMarket } from "./market-gateway.ts";
import { syncGlobalBotMarketFromCloud } from "./market-sync.ts";

/**
 * "ok" is true for "published" and "pending_review" alone. The similarity is a percentage with at
 * most one decimal when it was measured here.
 */
export interface MarketPublishResult {
  ok: boolean;
  status: "published" | "pending_review" | "duplicate_blocked" | "security_blocked" | "error";
  similarityPct: number;
  matchedBotName: string;
  message: string;
}

/**
 * Must be exceeded: a similarity of exactly 0.88 still passes.
 */
const mostSimilar = 0.88;
const notConnected = "The bot market isn't connected to this studio.";
const unreachable = "Could not reach the Cloudflare D1 Bot Market gateway. Please check your internet connection.";
/**
 * These codes count as a refusal whatever the HTTP status is.
 */
const rejections = ["QUALITY_AUDIT_REJECTED", "ILLEGAL_CONTENT_BLOCKED", "OFFICIAL_BOT_PROTECTED"];
/**
 * An empty text or a value of another type gives the usual one, so fields of the gateway's body
 * can go in unchecked.
 */
const text = (value: unknown, usual: string) => (typeof value === "string" && value ? value : usual);

/** Offers one of the owner's bots to others. */
export async function publishBotToCloudMarket(
  core: BotManagerCore, given: BotRecord, geminiKey = "", authorHandle = "community_builder",
  { ipRightsAssigned = true, signal }: { ipRightsAssigned?: boolean; signal?: AbortSignal } = {},
): Promise<MarketPublishResult> {
  // A key of nothing but spaces counts as none and leaves out both Gemini checks.
  const key = geminiKey.trim();
  const result = (status: MarketPublishResult["status"], message: string, found: Partial<MarketPublishResult> = {}): MarketPublishResult =>
    ({ ok: status === "published" || status === "pending_review", status, similarityPct: 0, matchedBotName: "None", message, ...found });
  if (!ipRightsAssigned) return result("error", "Please confirm the IP and legal checkbox first.");
  // Before anything of the bot goes to a model, and the owner pays for it.
  if (!isGatewayOpen()) return result("error", notConnected);
  // A copy: the owner's record keeps its texts as they are.
  const bot = withoutSecrets(given);

  if (key) {
    const { safe, reason } = await auditBotSafetyWithFlashLite(bot, key);
    if (!safe) return result("security_blocked", `Blocked by gemini-3.5-flash-lite Security Gatekeeper: ${reason}`);
  }
  const { embedding, similarity, matchedBotName } = key ? await findLike(core, bot, key, signal) : { embedding: undefined, similarity: 0, matchedBotName: "None" };
  // 0.9237 becomes 92.4: times 1000 and rounded is 924, divided by 10. The comparison below uses
  // the unrounded number.
  const found = { similarityPct: Math.round(similarity * 1000) / 10, matchedBotName };
  if (similarity > mostSimilar) {
    const message = `Duplicate Blocked (${found.similarityPct}% cosine similarity to "${matchedBotName}" via gemini-embedding-2; threshold is 88.0%). Please customise the workflow further before submitting.`;
    return result("duplicate_blocked", message, found);
  }
  // The last look at the signal, after which the bot is sent. It is needed although the search
  // checks too, because the search swallows the stop.
  if (signal?.aborted) return result("error", "You stopped it. Nothing was published.", found);

  try {
    const { id, name, category, icon, shortDescription, systemPrompt, customFeatures } = bot;
    const answer = await askMarket("publish", {
      bot: { id, name, author: authorHandle, authorHandle, category, icon, tagline: shortDescription, description: shortDescription, systemPrompt, customFeatures },
      ipRightsAssigned: true,
      ...(embedding?.length && { embedding }),
    });
    if (!answer) return result("error", notConnected, found);
    const { body, status, ok } = answer;
    // Comes before the test of "ok", which would make a mere connection error of a 409. The code
    // is looked at as well, since it can come with status 200.
    if (status === 409 || body["code"] === "DUPLICATE_BOT_DETECTED") {
      // The gateway's match replaces the one found here. A percentage that is missing, 0 or no
      // number becomes 89.
      return result("duplicate_blocked", text(body["error"], "Duplicate Blocked by Global Cloudflare D1 Bot Market (>88% cosine similarity)."), {
        similarityPct: Number(body["similarityPercent"]) || 89, matchedBotName: text(body["duplicateOf"], "Existing Official Bot"),
      });
    }
    if ([422, 451, 403].includes(status) || rejections.includes(String(body["code"]))) {
      return result("security_blocked", text(body["error"], "Rejected by Cloudflare Worker gemini-3.5-flash-lite Quality & Legal Gatekeeper."), found);
    }
    if (!ok || !body["ok"]) return result("error", unreachable, found);

    // Any other status that comes with "ok" counts as waiting for review.
    const isApproved = body["status"] === "approved";
    // Built on the stored record and not on the scrubbed copy, whose texts would otherwise replace
    // the owner's. The official mark can be gained here but not lost.
    core.changeBot(id, (record) => ({
      ...record,
      isOfficial: body["isOfficial"] === true || record.isOfficial === true,
      bountyStatus: isApproved ? "approved" : "pending_review",
      auditSummary: text(body["auditSummary"], ""), cloudPublished: isApproved, cloudQualityScore: Number(body["qualityScore"]) || 92,
      cloudAuthor: authorHandle, authorHandle,
    }));
    await core.save();
    // Not awaited: the owner gets the outcome without waiting for the list, which is fetched only
    // after the record is saved.
    void syncGlobalBotMarketFromCloud(core);
    const outcome = isApproved ? "published" : "pending_review";
    return result(outcome, text(body["message"], isApproved ? `${name} is in the market now.` : `${name} waits for its review.`), found);
  } catch {
    return result("error", unreachable, found);
  }
}

/** It leaves the owner's computer for good. */
function withoutSecrets(bot: BotRecord): BotRecord {
  const scrub = (value: string) => scrubSensitiveText(value).scrubbedText;
  const [systemPrompt, shortDescription] = [scrub(bot.systemPrompt), scrub(bot.shortDescription)];
  return { ...bot, systemPrompt, shortDescription, customFeatures: bot.customFeatures.map(scrub), trustedUrls: bot.trustedUrls.map(scrub) };
}

/**
 * Both sides of a comparison go through this, so their vectors come from texts of the same form.
 */
const describe = ({ name, shortDescription, systemPrompt, customFeatures }: BotRecord) => [name, shortDescription, systemPrompt, ...customFeatures].join("\n");

/** The official bot that is most like this one. What fails ends the search: the gateway looks again. */
async function findLike(
  core: BotManagerCore, bot: BotRecord, key: string, signal: AbortSignal | undefined,
): Promise<{ embedding: number[] | undefined; similarity: number; matchedBotName: string }> {
  // Filled step by step outside the try, so that a failure on the way leaves the best match so
  // far.
  const like = { embedding: undefined as number[] | undefined, similarity: 0, matchedBotName: "None" };
  try {
    const embedding = await computeEmbeddingVector(describe(bot), key);
    // Kept before the loop: if a later request fails, the gateway still gets this vector.
    like.embedding = embedding;
    // Without the comparison of ids, an official bot would find itself as its own duplicate. The
    // others are asked about one after another, one request each.
    for (const other of core.getState().bots.filter(({ isOfficial, id }) => isOfficial && id !== bot.id)) {
      // Stops between two requests, not within one. What it throws ends in the catch below.
      signal?.throwIfAborted();
      const similarity = cosineSimilarity(embedding, await computeEmbeddingVector(describe(other), key));
      // Of equal ones the first stays, and a similarity of 0 or less names nobody.
      if (similarity > like.similarity) Object.assign(like, { similarity, matchedBotName: other.name });
    }
  } catch {
    // What was found until then counts.
  }
  return like;
}

/** For those who look after the market. */
export async function reviewBountySubmission(core: BotManagerCore, botId: string, decision: string, reason = ""): Promise<{ ok: boolean; message: string }> {
  try {
    const answer = await askMarket("review", { botId, decision, reason });
    if (!answer) return { ok: false, message: notConnected };
    // Both the HTTP outcome and the body's own "ok" have to agree before the review counts as
    // taken.
    if (!answer.ok || !answer.body["ok"]) return { ok: false, message: text(answer.body["error"], "The review was not taken.") };
    // Awaited, so the sync has run its course before the caller hears of success.
    await syncGlobalBotMarketFromCloud(core);
    return { ok: true, message: text(answer.body["message"], decision === "approve" ? "Submission approved!" : "Submission rejected!") };
  } catch (error) {
    return { ok: false, message: `Network error reviewing bounty submission: ${reasonOf(error, "offline")}` };
  }
}
