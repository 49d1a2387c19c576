import { hostOf, parseWebAddress } from "../../net/address.ts";
import { isLocalServerUrl } from "../../net/local-server.ts";
import { extractRegistrableDomain } from "../../net/registrable-domain.ts";
import { siteOfKey } from "../../services/named-services.ts";
import { hasName } from "../../text/has-name.ts";
import { phrasePattern } from "../../text/phrase-pattern.ts";
import type { BlockDecision } from "../block-decision.ts";
import { classifyServiceFromText } from "./service-classification.ts";

interface VaultSave {
  /** The page that the agent saves from. */
  url: string;
  siteName: string;
  entryType: string;
  secretValue: string;
  /** Keys that were lately copied on their providers' pages. */
  recentPortalCaptures: readonly { label: string }[];
}

const settingsPage = /\/(?:settings|integrations)(?!\w)/i;
const googleAi = phrasePattern("gemini", "ai\\s*studio");
const portalLabel = /maps|google\s+cloud|turnstile|stripe|cloudflare/i;

/** Keeps a provider's key from being saved under a wrong name, from the settings of the app that it is pasted into. */
export function checkVaultSaveProvenance(save: VaultSave): BlockDecision {
  const { url, siteName, recentPortalCaptures } = save;
  const secret = save.secretValue.trim();
  const isKey = /^(?:api_key|secret_token)$/i.test(save.entryType.trim());
  if (!isKey || !(isLocalServerUrl(url) || settingsPage.test(url))) return { blocked: false };

  const issuer = siteOfKey(secret);
  // Some providers give out their keys on a page that is called settings, too.
  if (issuer ? isOn(issuer, url) : isPageOf(siteName, url)) return { blocked: false };
  const isForeign = issuer !== "" || googleAi.test(siteName)
    || (!isNamedAfterSite(siteName, url) && recentPortalCaptures.some(({ label }) => portalLabel.test(label)));
  if (!isForeign) return { blocked: false };
  const reason = `Blocked save_vault on settings/localhost page ("${url}") for "${siteName}": third-party API keys must retain their original provider-portal provenance from Copy capture instead of being relabeled (e.g. as Gemini/AI) on localhost. Use the provider-captured vaultHandle or "fromClipboard": true directly.`;
  return { blocked: true, reason };
}

/** Whether the service that the key is named after has given it out here. */
function isPageOf(siteName: string, url: string): boolean {
  const { serviceId } = classifyServiceFromText(siteName);
  return serviceId !== "" && serviceId === classifyServiceFromText(extractRegistrableDomain(url)).serviceId;
}

/** A "Linear" key from linear.app is no other provider's, whatever was copied before. */
function isNamedAfterSite(siteName: string, url: string): boolean {
  const [name] = extractRegistrableDomain(url).split(".");
  return Boolean(name) && !isLocalServerUrl(url) && hasName(siteName, name ?? "");
}

function isOn(site: string, url: string): boolean {
  const address = parseWebAddress(url);
  return address !== null && `.${hostOf(address)}`.endsWith(`.${site}`);
}
