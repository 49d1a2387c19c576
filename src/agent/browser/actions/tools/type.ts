import { actionText } from "#conversation/protocol/agent-action.ts";
import { answerDialog } from "../../page/answer-dialog.ts";
import { isPaste } from "../../page/copied-text.ts";
import { fillSecret } from "../../vault/fill-secret.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { actOnTarget } from "../act-on-target.ts";
import { withPage, type ToolHandler } from "../tool-step.ts";
import { writeIntoField } from "../write-into-field.ts";
import { paste } from "./paste.ts";

export const type: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  const handle = vaultHandleIn(action);
  const isPasted = isPaste(action) && !handle;
  const text = typeof action.text === "string" ? action.text : "";
  const submit = action.submit === true || action.submit === "true";
  const dialog = await agent.findOpenDialog();
  signal.throwIfAborted();
  if (dialog) {
    if (dialog.kind !== "prompt" || handle || isPasted) {
      return withPage(step, `⚠️ This dialog takes no ${handle ? "secret of the vault" : isPasted ? "copied text" : "text"}.`);
    }
    await answerDialog(agent, true, text);
    await agent.waitForNetworkAndDomIdle();
    agent.logActivity(action.tool, "Answered the dialog of the page");
    return withPage(step, "✅ Answered the dialog.");
  }
  if (isPasted) return paste(step);
  // Without one, the field would only be emptied.
  if (!handle && typeof action.text !== "string") return '⚠️ type needs "text": what to write into the field.';
  return actOnTarget(
    step,
    actionText(action, "target"),
    (found) => (handle ? fillSecret(step, handle, found, submit) : writeIntoField(step, found, text)),
    // Never the text: the log is stored, and it may be a password.
    (name) => `${handle ? "Typed a secret of the vault" : "Typed"} into ${name}${submit ? " and pressed Enter" : ""}`,
  );
};
