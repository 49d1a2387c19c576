import { hasSameAccounts } from "#common/net/public-site.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { pointAt, reach } from "./sign-in-hand.ts";

interface FieldToFill {
  /** "repeat": a new password, which the page wants twice. */
  kind: "user" | "pass" | "repeat";
  submitViaEnter: boolean;
  frame: FrameWay;
}

const controls = { user: "userField", pass: "passwordField", repeat: "repeatField" } as const;

/** Types the user name or the password of a credential into its field. Gives the reason when the field stayed empty. */
export async function fillField(
  agent: DockedBrowserAgent,
  entry: VaultEntry,
  { kind, submitViaEnter, frame }: FieldToFill,
  signal: AbortSignal,
): Promise<string | null> {
  const isUser = kind === "user";
  if (!(isUser ? entry.username.trim() : entry.hasPassword)) return `The vault holds no ${isUser ? "user name" : "password"} for it.`;
  const control = controls[kind];
  const reached = await reach(agent, control, frame, signal);
  if ("problem" in reached) return reached.problem;
  const { x, y } = reached;
  if (!isUser) pointAt(agent, reached, "Typing Password...");

  const typed = await agent.typeVaultValue(entry, { fieldKind: isUser ? "username" : "password", x, y, submitViaEnter }, signal);
  signal.throwIfAborted();
  if (!typed) return typeValue();
  return typed.ok ? null : typed.error;

  /** Where nobody types for us without showing the secret: it is fetched at the last moment, for this page alone. */
  async function typeValue(): Promise<string | null> {
    const liveWebviewUrl = agent.getActiveWebview()?.getURL() ?? agent.currentUrl;
    if (!hasSameAccounts(liveWebviewUrl, entry.url)) return `It belongs to ${entry.url}, not to this page.`;
    const text = (isUser ? entry.username : await agent.revealVaultSecret(entry.id, liveWebviewUrl))?.trim();
    if (!text) return "The vault gave no password for this page.";
    const isTyped = await agent.sendNativeTrustedText({ x, y, text, submit: submitViaEnter }, signal);
    signal.throwIfAborted();
    const length = await callInPage(agent, "readLength", [control], { frame });
    return isTyped && length.ok && length.value !== 0 ? null : "The field stayed empty.";
  }
}
