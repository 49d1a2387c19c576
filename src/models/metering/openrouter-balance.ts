/*
 * Asks OpenRouter what is left of the credit behind an API key, and turns a blank key, a failed
 * request or an unreadable answer into an error text for the caller.
 */
import { z } from "zod";
import type { Outcome } from "#common/operations/operation-types.ts";
import { request } from "#platform/http/request.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";

export type OpenRouterBalance = Outcome<{ remainingUsd: number; totalCredits: number; totalUsage: number }>;

/**
 * A missing figure counts as 0, but an answer without "data" fails.
 */
const creditsSchema = z.object({
  data: z.object({ total_credits: z.number().default(0), total_usage: z.number().default(0) }),
});

export async function fetchOpenRouterBalance(apiKey: string): Promise<OpenRouterBalance> {
  const key = apiKey.trim();
  if (!key) return { ok: false, error: "No OpenRouter API key configured." };
  const answer = await request(`${ProviderCatalog.openrouter.defaultBaseUrl}/credits`, {
    headers: { Authorization: `Bearer ${key}` },
    firstByteMs: 15_000,
    silenceMs: 15_000,
  });
  if (!answer.ok) {
    const error = answer.reason === "status" ? `OpenRouter returned ${answer.response.status}` : answer.error;
    return { ok: false, error };
  }
  // A body that isn't JSON becomes null, which the schema rejects, so both kinds of bad answer end
  // in the same error.
  const credits = creditsSchema.safeParse(await answer.response.json().catch(() => null));
  if (!credits.success) return { ok: false, error: "Failed to query OpenRouter credits." };
  const { total_credits: totalCredits, total_usage: totalUsage } = credits.data.data;
  // Use beyond the credit shows as 0. Rounding keeps four decimals: 10 - 2.123456 gives 7.8765.
  const remainingUsd = Math.round(Math.max(0, totalCredits - totalUsage) * 10_000) / 10_000;
  return { ok: true, remainingUsd, totalCredits, totalUsage };
}
