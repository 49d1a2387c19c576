import { findKeyIssuer } from "#common/guards/secrets/key-issuers.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { noteWordOrigins, secretOrigin } from "#conversation/limits/word-origins.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { copiedText, type CopiedText } from "../../page/copied-text.ts";
import { callInPage } from "../../page/script-methods.ts";
import { prepareSecretField } from "../../vault/secret-field.ts";
import { actOnTarget } from "../act-on-target.ts";
import type { ToolHandler } from "../tool-step.ts";
import { writeIntoField } from "../write-into-field.ts";

/** Types what was last copied in the company's pages, which the model needn't know. */
export const paste: ToolHandler = async (step) => {
  const { agent, action, task, signal } = step;
  const copied = copiedText(agent);
  if (!copied) {
    return '⚠️ Nothing was pasted, because nothing was copied in this browser. Press the page\'s Copy button first; a saved key is typed with "vaultHandle".';
  }
  const { text } = copied;
  const isKey = findKeyIssuer(text.trim()) !== undefined;
  const url = agent.currentUrl;
  if (!hasSameAccounts(copied.url, url)) {
    const isApproved = await agent.requestMandatoryApproval({ ...action, text }, describePaste(copied, url, isKey), signal);
    signal.throwIfAborted();
    if (!isApproved) return `User denied pasting what was copied on ${hostOf(copied.url)} here.`;
    if (!hasSameAccounts(url, agent.currentUrl)) return "⚠️ Nothing was pasted: another page is in front now.";
  }
  noteWordOrigins(task.sessionId, isKey ? secretOrigin : copied.url, text);
  return actOnTarget(
    { ...step, action: { ...action, text } },
    actionText(action, "target"),
    async (field) => {
      const prepared = isKey ? await callInPage(agent, prepareSecretField, [], { frame: field.frame }) : null;
      if (prepared && !(prepared.ok && prepared.value)) return { problem: "Keys go into input fields only." };
      return writeIntoField(step, field, text);
    },
    (name) => `Pasted what was copied into ${name}`,
  );
};

function describePaste({ text, url: from }: CopiedText, url: string, isKey: boolean): string {
  return `Paste ${isKey ? "the key" : `"${text}"`}, copied on ${hostOf(from)}, into a field on ${hostOf(url)}`;
}

function hostOf(url: string): string {
  return URL.parse(url)?.host || url;
}
