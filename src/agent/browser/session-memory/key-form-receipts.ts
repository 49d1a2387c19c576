import { siteOfKey } from "#common/services/named-services.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

const keyField = phrasePattern("(?:keys?|tokens?|secrets?)");
const shortestKey = 8;
const saveButton = phrasePattern(
  "save", "apply", "submit", "update", "confirm", "add", "create", "register", "connect", "store", "enable", "set", "done", "ok",
);

/**
 * Called when a click or a typed text has reached its element: the receipts are what lets the model say later that a
 * key is entered and saved. Never keeps the text itself.
 */
export function noteKeyStep({ currentUrl, taskMemory }: DockedBrowserAgent, action: AgentAction, label: string): void {
  const receipt = { url: currentUrl, label, at: Date.now() };
  const isTyping = action.tool === "type";
  const text = isTyping ? actionText(action, "text").trim() : "";
  if (siteOfKey(text) || (text.length >= shortestKey && keyField.test(label))) {
    taskMemory.keyFormWriteReceipts = [...taskMemory.keyFormWriteReceipts, receipt];
    taskMemory.lastKeyBlockReason = "";
  }
  const maySave = isTyping ? String(action.submit) === "true" : saveButton.test(label);
  if (maySave && taskMemory.keyFormWriteReceipts.length > 0) taskMemory.keyFormSaveReceipts = [...taskMemory.keyFormSaveReceipts, receipt];
}
