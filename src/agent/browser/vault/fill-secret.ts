import { matchVaultKeyToTargetField } from "#common/guards/secrets/vault-field-match.ts";
import { hasSameAccounts, isAtSavedPlace } from "#common/net/public-site.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ToolStep } from "../actions/tool-step.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import { fillField } from "../sign-in/fill-field.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";

type Problem = { problem: string };

const noField = "Secrets go into input fields only.";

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
  const place = found.frame.length > 0 ? await callInPage(agent, () => location.href, [], { frame: found.frame }) : { ok: true as const, value: url };
  const isHome = place.ok && isAtSavedPlace(entry.url, place.value ?? "") && prepared.isPassword;
  // The page may have moved on since the step was judged.
  const isApproved = step.isApproved && step.judgedUrl === url;
  if (!isHome && !isApproved) return { problem: `The secret of "${entry.siteName}" was not typed: another page or field is in front now.` };
  const doubt = isApproved ? null : await doubtAboutForm(step, found.frame);
  if (doubt !== null) return { problem: `The secret of "${entry.siteName}" was not typed: ${doubt}.` };

  const isTwice = isOwnLogin(entry, prepared.isPassword, url) && (await isAskedTwice(agent, found.frame));
  const typed = await agent.typeVaultValue(
    entry,
    { fieldKind: "password", x: found.x, y: found.y, submitViaEnter: submit && !isTwice, ...(isOtherSite && { approvedUrl: url }) },
    signal,
  );
  if (!typed) return { problem: "Secrets can be typed only through the studio's host." };
  if (!typed.ok) return { problem: typed.error };
  const repeatProblem = isTwice ? await fillField(agent, entry, { kind: "repeat", submitViaEnter: submit, frame: found.frame }, signal) : null;
  if (repeatProblem) return { problem: repeatProblem };
  agent.taskMemory.lastKeyBlockReason = "";
  agent.taskMemory.keyFormWriteReceipts = [...agent.taskMemory.keyFormWriteReceipts, { url, label: found.label, at: Date.now() }];
  return true;
}

/** As before any sign-in, somebody looks at what the form does. */
async function doubtAboutForm({ agent, mayFillIn }: ToolStep, frame: FrameWay): Promise<string | null> {
  const form = await callInPage(agent, "readFormPlace", [], { frame });
  if (!form.ok || !form.value) return "its form could not be read";
  return (await mayFillIn?.(form.value, true)) ?? null;
}

/** A saved password goes into the password fields of its own site. */
function isOwnLogin({ entryType = "login", url }: VaultEntry, isPassword: boolean, pageUrl: string): boolean {
  return entryType === "login" && isPassword && hasSameAccounts(url, pageUrl);
}

/** Whether the field is the first of two for a new password. The second can be filled in then. */
async function isAskedTwice(agent: DockedBrowserAgent, frame: FrameWay): Promise<boolean> {
  const form = await callInPage(agent, "findSignInForm", [""], { frame });
  const isFirst = form.ok && form.value?.hasRepeatField && (await callInPage(agent, "isTargetPassword", [], { frame }));
  return isFirst ? isFirst.ok && isFirst.value === true : false;
}

/** A company called "Panorama Hotel" has nothing to do with keys for maps. */
function withoutNames(text: string, names: readonly (string | undefined)[]): string {
  const given = names.flatMap((name) => (name?.trim() ? escapePattern(name.trim()) : []));
  return given.reduce((rest, name) => rest.replace(new RegExp(`(?<![\\p{L}\\p{N}])${name}(?![\\p{L}\\p{N}])`, "giu"), " "), text);
}

/** Hides what the field is going to hold; says why it must not hold this secret. */
async function prepareField({ agent }: ToolStep, entry: VaultEntry, { label, frame }: HitTarget): Promise<Problem | { isPassword: boolean }> {
  const judged = await judgeField(agent, entry, { label, frame });
  if ("problem" in judged) return judged;
  const prepared = await callInPage(agent, "prepareSecretField", [], { frame });
  return prepared.ok && prepared.value ? judged : { problem: prepared.ok ? noField : prepared.error };
}

/** Whether the secret belongs into this field, which is the step's target or has a number. The owner is asked only about what can be done. */
export async function judgeField(
  agent: DockedBrowserAgent, entry: VaultEntry, { label, frame, number = "" }: Pick<HitTarget, "label" | "frame"> & { number?: string },
): Promise<Problem | { isPassword: boolean }> {
  const field = await callInPage(agent, "readSecretField", [number], { frame });
  if (!field.ok) return { problem: field.error };
  if (!field.value) return { problem: noField };
  const { isPassword, activeSubTabs, heading } = field.value;
  if (isOwnLogin(entry, isPassword, agent.currentUrl)) return { isPassword };
  const { companyName, projectName } = agent.getActiveProjectIdentityLock();
  const strip = (text: string) => escapeOutsideText(withoutNames(text, [companyName, projectName, entry.companyName, entry.projectName]));
  const match = matchVaultKeyToTargetField({
    vaultEntryType: entry.entryType ?? "login",
    vaultSiteName: entry.siteName,
    vaultUrl: entry.url,
    vaultNotes: strip(entry.notes),
    targetLabel: escapeOutsideText(label),
    activeSubTabs: activeSubTabs.map(strip),
    visibleSectionContext: strip(heading),
  });
  if (match.matched) return { isPassword };
  agent.taskMemory.lastKeyBlockReason = match.reason;
  const isLogin = (entry.entryType ?? "login") === "login";
  return { problem: match.reason + (isLogin ? ` To sign in, use {"tool":"login","siteName":"${entry.siteName}"}.` : "") };
}
