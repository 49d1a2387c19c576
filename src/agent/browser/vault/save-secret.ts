import { createId } from "#common/ids.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { isSameProgram } from "#common/net/public-site.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findSameLogin, mayUseEntry } from "#common/vault/entry-choice.ts";
import { keyInLine } from "#common/vault/key-in-line.ts";
import { siteMeant } from "#common/vault/site-meant.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { dockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { pageOnScreen } from "../tabs/page-on-screen.ts";

/** As the owner has typed it. */
export interface SecureBlockFields {
  mode: "api_key" | "login";
  url: string;
  siteName: string;
  /** Of a key: the variable that programs read it from. */
  envKey: string;
  username: string;
  secret: string;
}

export interface SavedSecret {
  id: string;
  siteName: string;
  domain: string;
  /** Where else the key went, such as ".env as STRIPE_KEY", or "". */
  injected: string;
  /** Why it did not go there. */
  injectionError?: string;
}

/** Puts the secret into the vault, for the project's company, and a key also into its environment file. Rejects when the vault fails. */
export async function saveSecret({ mode, url, siteName, username, secret, ...typed }: SecureBlockFields, project = projectOnScreen()): Promise<SavedSecret> {
  const envKey = typed.envKey.trim();
  const { companyDisplayName: companyName, companyEntityId } = companyIdentityOf(project);
  const address = url.trim() ? siteMeant(url) : pageOnScreen(dockedBrowserAgent).url;
  if (!address && url.trim()) throw new Error(`“${url.trim()}” is no site's address, such as tea.com.`);
  const domain = extractRegistrableDomain(address);
  const isKey = mode === "api_key";
  const known = isKey ? undefined : findAccount(dockedBrowserAgent.vaultEntries.filter((entry) => mayUseEntry(entry, companyEntityId)), address, username);
  const name = known?.siteName ?? (siteName || domain || "Saved Service").trim() + (isKey && envKey ? ` (${envKey})` : "");
  const id = known?.id ?? createId("vault", 4);
  await dockedBrowserAgent.saveVaultEntry({
    id,
    siteName: name,
    // The page in front may be the one where he has changed his password.
    url: known?.url ?? address,
    username: isKey ? envKey || companyName : username.trim() || (known?.username ?? ""),
    password: (isKey ? keyInLine(secret) : secret).trim(),
    entryType: mode,
    // Other companies may sign in to it as well, and what he has noted there himself stays.
    ...(!known && {
      companyName,
      projectName: project?.name || companyName,
      notes: "",
    }),
  });
  const saved = { id, siteName: name, domain, injected: "" };
  return isKey && envKey ? { ...saved, ...(await injectIntoProject(id, envKey, project?.path)) } : saved;
}

/** Whose password it is. Without a name, that of the only account that is saved there; rejects where there are several. */
function findAccount(entries: readonly VaultEntry[], address: string, username: string): VaultEntry | undefined {
  if (username.trim()) return findSameLogin(entries, { url: address, username });
  const saved = entries.filter(({ url, entryType = "login" }) => entryType === "login" && isSameProgram(url, address));
  const names = new Set(saved.map((entry) => entry.username.trim()));
  if (names.size > 1) throw new Error(`Several accounts are saved for this site: ${[...names].filter(Boolean).join(", ")}. Give the user name, too.`);
  return saved[0];
}

async function injectIntoProject(vaultQuery: string, envKey: string, projectPath = ""): Promise<Pick<SavedSecret, "injected" | "injectionError">> {
  const inject = getShellBridge()?.vaultInjectSecretToEnv;
  if (!projectPath || !inject) return { injected: "" };
  const reply = await inject({ projectPath, vaultQuery, envKey }).catch(() => ({ ok: false, envFile: "", error: "" }));
  if (!reply.ok) return { injected: "", ...(reply.error && { injectionError: reply.error }) };
  return { injected: `${reply.envFile || ".env"} as ${envKey}` };
}

/** Has the agent sign in with what was just saved. `report` is for the owner, `message` for the model. */
export async function signInWithSaved(
  saved: SavedSecret,
  username: string,
): Promise<{ ok: boolean; needsOwner: boolean; report: string; message: string }> {
  const { id, siteName, domain } = saved;
  const { ok, needsOwner, message: reason } = await dockedBrowserAgent
    .injectVaultCredentialById(id)
    .catch((error: unknown) => ({ ok: false, needsOwner: false, message: reasonOf(error) }));
  if (ok) {
    return {
      ok,
      needsOwner: false,
      report: `✅ Saved in the vault, and signed in to ${domain || siteName}.`,
      message: `🔒 [Vault Credential Ready & Injected: ${factsOf(saved, username)}]. I have plugged the credentials into the docked browser—please continue our current task.`,
    };
  }
  return {
    ok,
    needsOwner,
    report: `⚠️ Saved in the vault, but not signed in yet. ${reason}`.trim(),
    message: describeSavedLogin(saved, username),
  };
}

/** For the model, which has yet to sign in with it. */
export function describeSavedLogin(saved: SavedSecret, username: string): string {
  return `🔒 [Vault Credential Ready: ${factsOf(saved, username)}]. The sign-in is not finished yet—please continue our current task.`;
}

function factsOf({ id, siteName, domain }: SavedSecret, username: string): string {
  return `${siteName} (User: ${username || "saved"}) — ID: ${id} | Origin Lock: ${domain || "active-tab"}`;
}

/** For the model: where the key lies, never the key. */
export function describeSavedKey({ id, siteName, injected }: SavedSecret, envKey: string): string {
  const variable = envKey && ` (env: ${envKey})`;
  return `🔒 [Encrypted API Key Ready in the Vault: ${siteName}${variable} — ID: ${id}${injected && ` & injected into ${injected}`}]. You can reference this key safely via Vault ID ${id}.`;
}
