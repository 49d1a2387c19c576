import { z } from "zod";
import { getAccountEmail, getDeviceInstallId } from "#platform/account-identity.ts";
import { request } from "#platform/http/request.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";

const longestWaitMs = 20_000;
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

/** False without a gateway, and while the owner lets nothing leave this computer. */
export function hasMarket(): boolean {
  return BrandConfig.activeCloudGatewayUrl !== "" && !isLocalOnly(loadSettings());
}

/** Null without a market. Rejects when it can't be reached. */
export async function askMarket(path: "list" | "publish" | "review", body?: object): Promise<MarketAnswer | null> {
  if (!hasMarket()) return null;
  const answer = await request(`${BrandConfig.activeCloudGatewayUrl}/v1/bot-market/${path}`, {
    headers: { "Content-Type": "application/json", "X-User-Email": accountOf() },
    ...(body && { method: "POST", body: JSON.stringify(body) }),
    firstByteMs: longestWaitMs, silenceMs: longestWaitMs, via: "host", isOwnersAddress: true,
  });
  if (!answer.ok && answer.reason !== "status") throw new Error(answer.error);
  const read: unknown = await answer.response.json().catch(() => ({}));
  return { ok: answer.ok, status: answer.response.status, body: z.record(z.string(), z.unknown()).catch({}).parse(read) };
}

/** Installations without an e-mail are told apart, too. */
function accountOf(): string {
  const email = getAccountEmail();
  return email.includes("@") ? email : `${getDeviceInstallId()}@guest.invalid`;
}
