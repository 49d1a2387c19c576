/*
 * Carries calls to the bot market through the gateway and gives the answers a dependable shape. A
 * refusal with an HTTP status is returned, not thrown, so the caller has to look at "ok" and the
 * status.
 */
import { z } from "zod";
import { askGateway, isGatewayOpen } from "#settings/ask-gateway.ts";

/**
 * A field of the wrong type counts as missing, so it doesn't make the whole listing invalid.
 */
const text = z.string().optional().catch(undefined);
const number = z.number().optional().catch(undefined);

export const marketListingSchema = z.object({
  id: text, name: text, icon: text, category: text, authorHandle: text, author: text, tagline: text, description: text, systemPrompt: text,
  customFeatures: z.array(z.string()).optional().catch(undefined), qualityScore: number, installsCount: number, updatedAt: number,
});
export type BotMarketListing = z.infer<typeof marketListingSchema>;

interface MarketAnswer {
  ok: boolean;
  status: number;
  body: Record<string, unknown>;
}

/** Null without a market. Rejects when it can't be reached. */
export async function askMarket(path: "list" | "publish" | "review", body?: object): Promise<MarketAnswer | null> {
  if (!isGatewayOpen()) return null;
  const answer = await askGateway(`/v1/bot-market/${path}`, { ...(body && { body }) });
  if (answer.status === undefined) throw new Error(answer.ok ? "" : answer.error);
  // A body that is no object becomes {}, so callers can read its fields without checking first.
  return { ok: answer.ok, status: answer.status, body: z.record(z.string(), z.unknown()).catch({}).parse(answer.body) };
}
