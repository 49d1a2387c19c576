/*
 * Turns the saved key into a token that Jobber accepts. `openJobber` finds the key in the vault,
 * renews it and saves what came of it before giving out the token. `renewKey` saves nothing
 * itself, so whoever calls it directly has to hand the new key on.
 */
import { z } from "zod";
import { findSavedKey } from "#common/connectors/saved-key.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import type { Ask } from "../ask-service.ts";
import { SignInRequired } from "./ask-graphql.ts";

export const jobberOrigin = "https://api.getjobber.com";

const howToConnect = "The owner can add a key in the Bot Market, under Connectors, Jobber.";
const renewalSchema = z.object({ access_token: z.string().min(1), refresh_token: z.string().min(1).optional() });

/** The token with which Jobber answers. It holds for an hour: whoever has saved what renews it gets a new one each time. */
export async function openJobber(workspaceId: string, vault: Pick<VaultOperations, "vaultList" | "vaultGetCredentials" | "vaultSave">, ask: Ask): Promise<string> {
  const entry = await findSavedKey(vault, workspaceId, "jobber", { liveWebviewUrl: jobberOrigin });
  if (entry?.originBlocked) throw new SignInRequired(`The saved key belongs to ${entry.url}, and isn't sent to Jobber. ${howToConnect}`);
  const key = entry?.password?.trim();
  if (!entry || !key) throw new SignInRequired(`There is no key for Jobber. ${howToConnect}`);
  const renewed = await renewKey(key, ask);
  // The old one may hold no longer.
  if (renewed.key !== key) await vault.vaultSave({ id: entry.id, siteName: entry.siteName, url: entry.url, companyName: entry.companyName, password: renewed.key });
  return renewed.token;
}

/** What renews itself is used up by that: `key` has to be kept in its place. */
export async function renewKey(key: string, ask: Ask): Promise<{ token: string; key: string }> {
  const [client = "", secret = "", renewal = "", ...rest] = key.split(":").map((part) => part.trim());
  // Only three filled parts, such as `id:secret:first`, can be renewed. Anything else is taken for
  // a token itself, and comes back unchanged without a request.
  if (!client || !secret || !renewal || rest.length > 0) return { token: key, key };
  const { status, data } = await ask("Jobber", {
    address: new URL("/api/oauth/token", jobberOrigin), method: "POST",
    headers: { accept: "application/json", "content-type": "application/x-www-form-urlencoded", "user-agent": "studio" },
    body: new URLSearchParams({ client_id: client, client_secret: secret, grant_type: "refresh_token", refresh_token: renewal }).toString(),
  });
  const renewed = renewalSchema.safeParse(data).data;
  // Checked before the missing token, or trouble at Jobber would be reported as a key that needs a
  // new sign-in.
  if (status >= 500) throw new Error(`Jobber has trouble of its own (${status}). Try again later.`);
  if (!renewed) throw new SignInRequired(`Jobber doesn't renew the saved key any more (${status}). ${howToConnect}`);
  // Where no new `refresh_token` comes, the old one stays in place. The key is then the same, but
  // for spaces around its parts, and `openJobber` has nothing to save.
  return { token: renewed.access_token, key: [client, secret, renewed.refresh_token ?? renewal].join(":") };
}
