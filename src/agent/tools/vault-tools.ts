import { formatBlindVaultHandle } from "#common/guards/data-safety/blind-vault-handle.ts";
import { checkVaultSaveProvenance } from "#common/guards/secrets/vault-save-provenance.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { isKeySetupGoal } from "#common/prompts/prompt-cues.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { CredentialRequest, VaultEntry } from "#common/operations/vault-operations.ts";
import { nameToken } from "#common/text/name-token.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { withoutQuotes } from "#common/text/without-quotes.ts";
import { companyOf, findSameLogin, isSameCredential, nameOfEntry, requestedEntries } from "#common/vault/entry-choice.ts";
import { siteInWords, siteMeant } from "#common/vault/site-meant.ts";
import { withoutSecret } from "#common/vault/stored-entry.ts";
import { noteTypedPassword } from "#common/vault/typed-passwords.ts";
import { hideInChat } from "#conversation/session/hide-in-chat.ts";
import { getOwnersChat } from "#conversation/session/session-prompts.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { withoutNothing } from "#conversation/protocol/without-nothing.ts";
import type { vaultToolFacts } from "#common/tools/vault-tools.ts";
import { companyCalled } from "../browser/accounts/company-called.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { copiedText, isPaste } from "../browser/page/copied-text.ts";
import { chooseEntryType } from "../browser/vault/entry-type.ts";
import { lendEntry } from "../browser/vault/lend-entry.ts";
import { vaultHandleIn } from "../browser/vault/vault-handle.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";

const saveVault: ExtendedTool = async (written, context) => {
  const action = withoutNothing(written);
  const { agent, agentState, getCurrentUrl, getActiveProjectIdentityLock, logActivity, saveVaultEntry, signal } = context;
  const lock = getActiveProjectIdentityLock();
  // "key" and "value" are a name and what it stands for. Some models write the key itself there, and beside it in words what it is for.
  const value = actionText(action, "text").trim();
  const isKeyNamed = value !== "" && !(/\s/.test(value) && /^(?=\S*\d)\S{16,}$/.test(actionText(action, "secret", "key").trim()));
  const copied = isPaste(action) ? copiedText(agent) : undefined;
  const secret = copied?.text.trim() ?? actionText(action, "password", "secretValue", ...(isKeyNamed ? ["text"] : ["secret", "key"]));
  const names = isKeyNamed ? ["siteName", "title", "key", "secret"] : ["siteName", "title", "text"];
  // Some models write the secret into the name or the notes as well, and those are shown and logged.
  const given = (...fields: string[]) => {
    const text = actionText(action, ...fields);
    return secret.length >= shortestMasked ? text.replaceAll(secret, "•••") : text;
  };
  const givenName = withoutQuotes(given(...names));
  const siteName = givenName || "Saved Website";
  const owner = { companyName: companyCalled(given("companyName"), lock), projectName: given("projectName") };
  const entryType = chooseEntryType(actionText(action, "entryType"), siteName, secret);
  const username = entryType === "login" ? actionText(action, "username") : given("username");
  const site = siteMeant(given("url"));
  const saved = givenName ? findSaved(context, { siteName, url: site, username, entryType, ...owner }) : [];
  const [known] = saved;
  const companyName = owner.companyName || known?.companyName || lock.companyName;
  // The project at work is none of another company's.
  const isAtWork = companyOf({ companyName }) === companyOf({ companyName: lock.companyName });
  const projectName = owner.projectName || known?.projectName || (isAtWork ? lock.projectName : "");
  // A new password may be told while any other page is in front.
  const siteNamed = siteInWords(givenName);
  const isOfOtherSite = siteNamed !== "" && !hasSameAccounts(siteNamed, getCurrentUrl());
  const isOfNoSite = siteNamed === "" && entryType === "login" && givenName !== "" && !site && !known && !(await isPageOf(agent, givenName));
  const url = site || (known?.url ?? (isOfOtherSite || isOfNoSite ? siteNamed : getCurrentUrl()));
  const place = url && ` (${url})`;
  const kind = entryType.toUpperCase();

  if (/\[(?:VAULT_SECRET_HANDLE:|REDACTED_)/.test(secret)) {
    return `❌ "${siteName}" was not saved: what you gave only stands for a secret.`;
  }
  if (!secret && !known && entryType !== "login") return `❌ "${siteName}" was not saved: ${isPaste(action) ? "nothing has been copied in the page" : "you gave no key"}.`;
  // Perhaps with an earlier message: "Now keep that login".
  const isToldByOwner = secret !== "" && [ownersWords(context, "\n"), getOwnersChat(context.task.sessionId)].some((words) => words.includes(secret));
  if (entryType === "login" && secret && !isToldByOwner) {
    logActivity(
      "save_vault",
      `🛡️ [SECURITY TELEMETRY] Blocked LLM save_vault for "${siteName}": password was NOT provided in the user's message (anti-hallucination guard)`,
      { url, status: "blocked" },
    );
    return `🛑 **[🛡️ SECURITY TELEMETRY — GROUND TRUTH FOR USER QUESTIONS]**: Vyra Bot's Anti-Hallucination Firewall BLOCKED \`save_vault\` for "${siteName}" because the password string was NOT provided by the user in chat. Never invent or guess passwords—use \`{"tool":"login","siteName":"${siteName}"}\` to sign in with existing Vault credentials, or ask the user to sign in via the docked browser!`;
  }
  // Where he has it from, no page tells.
  const provenance = isToldByOwner ? { blocked: false as const } : checkVaultSaveProvenance({
    // The page itself: the address of the entry is the model's word.
    url: copied?.url ?? getCurrentUrl(),
    siteName, entryType, secretValue: secret, recentPortalCaptures: agentState.taskMemory.recentCapturedApiKeyHandles,
  });
  if (provenance.blocked) {
    logActivity("save_vault", `🛡️ [VAULT PROVENANCE GUARD] ${provenance.reason}`, { url, status: "blocked" });
    return `❌ ${provenance.reason}`;
  }

  const accounts = new Set(saved.map((entry) => entry.username));
  if (accounts.size > 1) {
    return `❌ "${siteName}" was not saved: the vault holds several accounts of it (${[...accounts].join(", ")}). Say with "username" which one it is for.`;
  }
  // A new password must take neither the user name and the owner's notes away, nor the entry from other companies.
  const notes = given("notes", "content") || (known ? "" : `Company/Project: ${companyName}${projectName && ` (${projectName})`}`);
  const owned = known ? { id: known.id } : { companyName, projectName };
  signal.throwIfAborted();
  try {
    await saveVaultEntry({
      ...owned, siteName: known?.siteName ?? siteName, url, password: secret, entryType, ...(username && { username }), ...(notes && { notes }),
    });
  } catch (error) {
    logActivity("save_vault", `"${siteName}" could not be saved`, { url, status: "failed" });
    return `❌ "${siteName}" could not be saved in the vault: ${reasonOf(error)}`;
  }
  if (secret) {
    noteTypedPassword(secret);
    hideInChat(context.task.sessionId, secret);
  }
  logActivity("save_vault", `Saved ${kind} "${siteName}" [Company: ${companyName}]${place} to Encrypted Vault`, { url });
  return `Successfully saved "${siteName}" (${kind} for Company/Project: ${companyName})${place} to the Encrypted Local Vault.`;
};

const getVaultSecret: ExtendedTool = async (written, context) => {
  const action = withoutNothing(written);
  const { agent, askOwner, findVaultEntry, getCurrentUrl, getActiveProjectIdentityLock, logActivity, signal } = context;
  const tool = "get_vault_secret";
  const lock = getActiveProjectIdentityLock();
  const query = actionText(action, "siteName", "query", "title", "url");
  const account = actionText(action, "username");
  const namedCompany = companyCalled(actionText(action, "companyName"), lock);
  const companyName = namedCompany || lock.companyName;
  const projectName = actionText(action, "projectName") || lock.projectName;
  const isOtherCompany = namedCompany !== ""
    && resolveCompanyWorkspaceIdentity({ companyName, projectName }).companyEntityId !== lock.companyEntityId;
  if (isOtherCompany) {
    const locked = `locked to "${lock.companyName}" (${lock.companyEntityId})`;
    logActivity(tool, `🔒 Cross-Company Vault Firewall blocked request for "${companyName}" while ${locked}`, { status: "blocked" });
    return `🔒 Cross-Company Vault Firewall: Active workspace is ${locked}. Switch active company/project explicitly before accessing credentials for "${companyName}".`;
  }

  const entryType = actionText(action, "entryType").trim().toLowerCase();
  const prefersKeys = (entryType !== "" && entryType !== "login")
    || (isKeySetupGoal(ownersWords(context, " ")) && !loginQuery.test(query));
  const keysOnly: Pick<CredentialRequest, "excludeEntryTypes" | "preferNonLogin"> = prefersKeys ? { excludeEntryTypes: ["login"], preferNonLogin: true } : {};
  const findKey = async () => (prefersKeys ? findVaultEntry(query, { activeProjectName: projectName, username: account, ...keysOnly }) : null);
  // Signing in has a tool of its own.
  const isLoginMeant = entryType === "login" || loginQuery.test(query);
  const find = async () => (await findKey()) ?? findVaultEntry(query, { activeProjectName: projectName, username: account, preferNonLogin: !isLoginMeant });
  let entry = await find();
  if (!entry && (await lendEntry(agent, { query, account, ...keysOnly }, askOwner))) entry = await find();
  signal.throwIfAborted();
  if (!entry) return `No saved secret or login found in the Encrypted Vault matching "${query}" for Company "${companyName}".`;

  const { siteName, username } = entry;
  const url = entry.url || getCurrentUrl();
  if (prefersKeys && (entry.entryType ?? "login") === "login") {
    const summary = `Blocked returning login password "${siteName}" as an API key handle during key configuration task`;
    logActivity(tool, summary, { url, status: "blocked" });
    return `⚠️ Vault record "${siteName}" (${entry.url || "N/A"}) is a WEBSITE LOGIN ACCOUNT (entryType="login", username: ${username || "N/A"}), NOT an API key or secret token! You must NEVER inject a website login password into an API key/secret field (the blind-fill firewall will block it). Instead: query get_vault_secret with the exact third-party provider name (e.g. "Google AI", "Resend", "Cloudflare Turnstile"), OR switch to/open that provider's developer portal tab and click Create/Copy Key so Vyra Bot vaults the real key automatically.`;
  }
  const owner = entry.companyName || companyName;
  logActivity(tool, `Issued Blind Vault Handle for "${siteName}" [Company: ${owner}] (raw secret withheld from LLM)`, { url });
  const alike = requestedEntries(agent.vaultEntries.map(withoutSecret), { query, username: account, activeCompanyEntityId: lock.companyEntityId, activeProjectName: projectName, preferNonLogin: !isLoginMeant });
  const others = new Set(alike.map((other) => nameOfEntry(other.entry)).filter((name) => name !== nameOfEntry(entry)));
  const choice = others.size > 0 ? `\n⚠️ "${query}" can also mean ${[...others].join(" or ")}: take the one that the owner means.` : "";
  return escapeOutsideText(formatBlindVaultHandle(entry, companyName) + choice);
};

/** Brings a saved key into the project's environment file. Only the host sees it. */
const injectVaultSecretToEnv: ExtendedTool = async (action, { getShellBridge, logActivity, signal, task }) => {
  const inject = getShellBridge()?.vaultInjectSecretToEnv;
  if (!inject) return "⚠️ The project's files can only be reached with the studio's program on this computer. Nothing was done.";
  const projectPath = task.project?.path;
  if (!projectPath) return '⚠️ No project is open. Open one with "open_project".';
  const vaultQuery = vaultHandleIn(action) || actionText(action, "siteName", "query").trim();
  const envKey = actionText(action, "envKey", "name", "key").trim();
  if (!vaultQuery || !envKey) return '⚠️ inject_vault_secret_to_env needs the "vaultHandle" of a saved key and the "envKey", the name of the variable.';
  signal.throwIfAborted();
  const reply = await inject({ projectPath, vaultQuery, envKey });
  if (!reply.ok) return `❌ The key was not written: ${reply.error}`;
  logActivity(action.tool, `Wrote ${envKey} into ${reply.envFile} from the vault`);
  return `✅ ${envKey} stands in ${reply.envFile} now. Programs that run already have to be started again to read it.`;
};

export const vaultTools: HandlersOf<typeof vaultToolFacts> = {
  save_vault: saveVault,
  vault_set: saveVault,
  get_vault_secret: getVaultSecret,
  vault_get: getVaultSecret,
  inject_vault_secret_to_env: injectVaultSecretToEnv,
};

/** What the company uses already under this name, or for this account. */
export function findSaved({ agent }: Pick<ExtendedToolContext, "agent">, { companyName, projectName, ...wanted }: Partial<VaultEntry>): VaultEntry[] {
  const isLogin = wanted.entryType === "login";
  const lock = agent.getActiveProjectIdentityLock();
  // Several companies may sign in to one account, but a new key belongs to the company that has got it, and to its project there.
  const company = companyOf({ companyName, projectName }) || (isLogin ? "" : lock.companyEntityId);
  const project = projectName || (company === lock.companyEntityId ? lock.projectName : "");
  const usable = agent.getCompanyScopedVaultEntries().filter((entry) => company === "" || company === companyOf(entry));
  const named = usable.filter((entry) => isSameCredential(entry, { companyName: companyName || lock.companyName, projectName: project, ...wanted }));
  const login = named.length === 0 && isLogin ? findSameLogin(usable, wanted) : undefined;
  return login ? [login] : named;
}

/** He may tell the password of his wifi while any page is in front. It is the page's where that bears the name, or has a place for it. */
async function isPageOf(agent: ExtendedToolContext["agent"], siteName: string): Promise<boolean> {
  const shown = nameToken(agent.currentUrl + agent.currentTitle);
  const isNamed = [siteName, ...wordsIn(siteName).filter((word) => word.length > 3)].some((name) => shown.includes(nameToken(name)));
  return isNamed || (await agent.detectActivePageAuthContext()).hasPasswordInput;
}

const loginQuery = /\b(?:login|sign[-_ ]?in|(?:account|user) password)\b/i;
/** A shorter one may be an everyday word. */
const shortestMasked = 6;

function ownersWords({ task, agentState }: ExtendedToolContext, separator: string): string {
  return [task.ownersWords, ...agentState.activeSessionPinnedRequirements].join(separator);
}
