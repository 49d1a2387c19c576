import { matchVaultKeyToTargetField } from "#common/guards/secrets/vault-field-match.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ToolStep } from "../actions/tool-step.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import { prepareSecretField } from "./secret-field.ts";

type Problem = { problem: string };

/**
 * Has the host type the secret of a vault entry into the page: it never comes here, and so into no prompt, picture or
 * log.
 */
export async function fillSecret(step: ToolStep, handle: string, found: HitTarget, submit: boolean): Promise<true | Problem> {
  const { agent, action, signal } = step;
  const text = actionText(action, "text").trim();
  if (!action.vaultHandle && !/^\[[^\]]+\]$/.test(text)) return { problem: "A handle stands for the whole text of a field. Give it alone." };
  const entry = await agent.findVaultEntry(handle);
  if (!entry?.hasPassword) {
    return { problem: `The vault holds no secret "${handle}" for this company. get_vault_secret gives the right handle.` };
  }
  const prepared = await prepareField(step, entry, found);
  if ("problem" in prepared) return prepared;

  const url = (agent.viewMode === "chrome" ? null : agent.getActiveWebview()?.getURL()) ?? agent.currentUrl;
  const isOtherSite = !hasSameAccounts(entry.url, url);
  // The page may have moved on since the step was judged.
  if ((isOtherSite || !prepared.isPassword) && !(step.isApproved && step.judgedUrl === url)) return { problem: `The secret of "${entry.siteName}" was not typed: another page or field is in front now.` };

  const typed = await agent.typeVaultValue(
    entry,
    { fieldKind: "password", x: found.x, y: found.y, submitViaEnter: submit, ...(isOtherSite && { approvedUrl: url }) },
    signal,
  );
  if (!typed) return { problem: "Secrets can be typed only through the studio's host." };
  if (!typed.ok) return { problem: typed.error };
  agent.taskMemory.lastKeyBlockReason = "";
  agent.taskMemory.keyFormWriteReceipts = [...agent.taskMemory.keyFormWriteReceipts, { url, label: found.label, at: Date.now() }];
  return true;
}

/** Hides what the field is going to hold; says why it must not hold this secret. */
async function prepareField(
  { agent }: ToolStep,
  entry: VaultEntry,
  { label, frame }: HitTarget,
): Promise<Problem | { isPassword: boolean }> {
  const prepared = await callInPage(agent, prepareSecretField, [], { frame });
  if (!prepared.ok) return { problem: prepared.error };
  if (!prepared.value) return { problem: "Secrets go into input fields only." };
  const match = matchVaultKeyToTargetField({
    vaultEntryType: entry.entryType ?? "login",
    vaultSiteName: entry.siteName,
    vaultUrl: entry.url,
    vaultNotes: entry.notes,
    targetLabel: label,
    activeSubTabs: prepared.value.activeSubTabs,
    visibleSectionContext: prepared.value.heading,
  });
  if (match.matched) return prepared.value;
  agent.taskMemory.lastKeyBlockReason = match.reason;
  const isLogin = (entry.entryType ?? "login") === "login";
  return { problem: match.reason + (isLogin ? ` To sign in, use {"tool":"login","siteName":"${entry.siteName}"}.` : "") };
}
