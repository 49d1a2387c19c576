import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { SecureBlockFields } from "#agent/browser/vault/save-secret.ts";
import { parseWebAddress, siteNamed } from "#common/net/address.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { mayUseEntry, savedForPage } from "#common/vault/entry-choice.ts";
import { freeVariable } from "#common/vault/free-variable.ts";
import { anyVariable } from "#common/vault/secret-names.ts";
import { isSameSiteDomain } from "#knowledge/sites/same-site.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import type { TypedSecretDetection } from "./typed-secret.ts";

/** Where the keys that programs read from these variables come from. */
const portals: Partial<Record<string, string>> = {
  ANTHROPIC_API_KEY: ProviderCatalog.claude.keyPage,
  OPENROUTER_API_KEY: ProviderCatalog.openrouter.keyPage,
  OPENAI_API_KEY: ProviderCatalog.openai.keyPage,
  GROQ_API_KEY: ProviderCatalog.groq.keyPage,
  STRIPE_SECRET_KEY: "https://dashboard.stripe.com",
  GEMINI_API_KEY: ProviderCatalog.gemini_byok.keyPage,
  GITHUB_TOKEN: "https://github.com",
};
/** As people write it: "shop.test/admin". An e-mail's end is none. */
const writtenSite = /(?<![\w@./-])(?:[a-z\d-]+\.)+[a-z]{2,}(?![\w@])(?:\/[\w./~-]*[\w/])?/i;

/** What the form can know already: from the text that the secret was typed in, and the page in front. */
export function prefillSecret(
  mode: SecureBlockFields["mode"],
  detection: TypedSecretDetection | null,
  { text, currentUrl }: { text: string; currentUrl: string },
): SecureBlockFields {
  const { secret = "", envKey = "", username = "", strippedText = "" } = detection ?? {};
  if (mode === "api_key") {
    const url = URL.parse(portals[envKey] ?? "")?.origin ?? siteCalledIn(strippedText, currentUrl);
    return { mode, url, siteName: "", envKey: envKey === anyVariable ? freeVariable(savedEntries(), url) : envKey, username, secret };
  }
  const [before = "", ...behind] = text.split(secret);
  // He may write of two companies, each with its own.
  const named = detection && (sitesIn(before).at(-1) ?? sitesIn(behind.join(" "))[0]);
  const saved = named || !detection ? undefined : findNamedLogin(text, username);
  return { mode, url: named ?? (saved?.url || siteCalledIn(detection ? text : "", currentUrl)), siteName: saved?.siteName ?? "", envKey, username: username || (saved?.username ?? ""), secret };
}

function sitesIn(text: string): string[] {
  return text.split(/\s/).flatMap((word) => webAddressesIn(word)[0] ?? writtenSite.exec(word)?.[0] ?? []);
}

/** "My Jobber password is …" is for Jobber, also while Facebook is in front. */
function siteCalledIn(text: string, currentUrl: string): string {
  const [service] = knownServiceDomains(text);
  return service && !isSameSiteDomain(siteNamed(currentUrl), service) ? service : pageOf(currentUrl);
}

/** "The new password of GitHub is …" is for the sign-in that is saved as GitHub, whatever page is in front. Of several there, he has to say which. */
function findNamedLogin(text: string, username: string): Pick<VaultEntry, "siteName" | "url" | "username"> | undefined {
  const said = ` ${wordsIn(text).join(" ")} `;
  const nameOf = ({ siteName }: VaultEntry) => wordsIn(siteName).join(" ");
  const named = savedLogins().filter((entry) => nameOf(entry) !== "" && said.includes(` ${nameOf(entry)} `));
  // "Google Ads" isn't "Google".
  const meant = named.filter((entry) => named.every((other) => !nameOf(other).startsWith(`${nameOf(entry)} `)));
  const [first] = meant;
  const isClear = meant.every((entry) => entry.username === first?.username);
  return meant.find((entry) => entry.username === username) ?? (first && !isClear ? { ...first, username: "" } : first);
}

/** Whose sign-ins to this site the vault has. */
export function savedUserNames(url: string): string[] {
  return [...new Set(savedForPage(savedLogins(), url).map((entry) => entry.username.trim()).filter(Boolean))];
}

function savedLogins(): VaultEntry[] {
  return savedEntries().filter(({ entryType = "login" }) => entryType === "login");
}

/** What is typed here is saved for the company on screen, also while a task for another one is at work. */
function savedEntries(): VaultEntry[] {
  const { companyEntityId } = companyIdentityOf(projectOnScreen());
  return dockedBrowserAgent.vaultEntries.filter((entry) => mayUseEntry(entry, companyEntityId));
}

/** What follows the path may name a session. */
function pageOf(url: string): string {
  const page = url && parseWebAddress(url);
  return page ? page.origin + page.pathname : "";
}

/** Where people write to, and nobody signs in. */
const contactAddress = /^(?:contact|hello|help|hi|info|legal|mail|no-?reply|office|privacy|sales|service|support|team)@/i;

/** What the page in front tells of its sign-in, where that is the site that the form is about. Else the owner means the only account that he has saved there. */
export async function readSignInPage(siteUrl: string): Promise<Pick<SecureBlockFields, "siteName" | "username">> {
  const [savedName = "", ...others] = savedUserNames(siteUrl);
  const username = others.length > 0 ? "" : savedName;
  const page = await dockedBrowserAgent.detectActivePageAuthContext().catch(() => null);
  const isHere = page !== null && parseWebAddress(siteUrl)?.origin === parseWebAddress(page.url)?.origin;
  if (!isHere || !(page.hasPasswordInput || page.has2faPrompt || page.email)) return { siteName: "", username };
  return { siteName: page.siteName, username: contactAddress.test(page.email) ? username : page.email || username };
}
