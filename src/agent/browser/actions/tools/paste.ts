/*
 * Types the text last copied in this browser into a field that the action names. The text is read
 * from the agent, and the shared routine for targets finds the field and calls back to have it
 * filled. A copied key takes two steps more: it is noted as a secret, and its field is prepared
 * before the writing.
 */
import { noteTypedSecret } from "#conversation/limits/word-origins.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { copiedText, isCopiedKey } from "../../page/copied-text.ts";
import { callInPage } from "../../page/script-methods.ts";
import { actOnTarget } from "../act-on-target.ts";
import type { ToolHandler } from "../tool-step.ts";
import { writeIntoField } from "../write-into-field.ts";

/** Types what was last copied in the company's pages, which the model needn't know. */
export const paste: ToolHandler = async (step) => {
  const { agent, action, task } = step;
  const copied = copiedText(agent);
  if (!copied) {
    return '⚠️ Nothing was pasted, because nothing was copied in this browser. Press the page\'s Copy button first; a saved key is typed with "vaultHandle".';
  }
  const { text } = copied;
  const isKey = isCopiedKey(copied);
  // The key is noted before it is typed, so the note exists even if the typing fails.
  if (isKey) noteTypedSecret(task.sessionId, agent.currentUrl, text);
  return actOnTarget(
    { ...step, action: { ...action, text } },
    actionText(action, "target"),
    async (field) => {
      // Plain text skips this and gets null. For a key, both a failed call and an empty answer of
      // the page stop the paste before anything is written.
      const prepared = isKey ? await callInPage(agent, "prepareSecretField", [], { frame: field.frame }) : null;
      if (prepared && !(prepared.ok && prepared.value)) return { problem: "Keys go into input fields only: name the one that takes it." };
      return writeIntoField(step, field, text);
    },
    (name) => `Pasted what was copied into ${name}`,
  );
};
