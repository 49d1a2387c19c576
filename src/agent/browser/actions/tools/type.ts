/*
 * Writes text into a field, an open dialog or wherever the cursor is. An open dialog is dealt with
 * first. After that the source decides: copied text goes to the paste tool, a secret of the vault
 * is filled in by its handle, and plain text is written into the named field, or at the cursor
 * when no field is named. Enter can follow, and the check before a press is run in that case
 * alone.
 */
import { actionFlag, actionText } from "#conversation/protocol/agent-action.ts";
import { answerDialog } from "../../page/answer-dialog.ts";
import { isPaste } from "../../page/copied-text.ts";
import { fillSecret } from "../../vault/fill-secret.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { actOnTarget } from "../act-on-target.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";
import { replaceWords, writeIntoField } from "../write-into-field.ts";
import { paste } from "./paste.ts";

export const type: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  const handle = vaultHandleIn(action);
  // A handle wins: an action that has one is never treated as a paste.
  const isPasted = isPaste(action) && !handle;
  // Only for use further down: a missing text also becomes "" here, so the check for it has to
  // look at the action itself.
  const text = typeof action.text === "string" ? action.text : "";
  const submit = actionFlag(action, "submit") ?? false;
  const dialog = await agent.findOpenDialog();
  signal.throwIfAborted();
  if (dialog) {
    // Text fits into a prompt alone. Secrets and copied text are refused there too, so they can't
    // end up in a dialog.
    if (dialog.kind !== "prompt" || handle || isPasted) {
      return withPage(step, `⚠️ This dialog takes no ${handle ? "secret of the vault" : isPasted ? "copied text" : "text"}.`);
    }
    await answerDialog(agent, true, text);
    await agent.waitForNetworkAndDomIdle();
    agent.logActivity(action.tool, "Answered the dialog of the page");
    return withPage(step, "✅ Answered the dialog.");
  }
  // Comes before the check for text, since a paste needs none of its own.
  if (isPasted) return paste(step);
  // Without one, the field would only be emptied.
  if (!handle && typeof action.text !== "string") return '⚠️ type needs "text": what to write into the field.';
  const target = actionText(action, "target");
  // A secret without a target doesn't go to the cursor: it takes the way below with an empty
  // target.
  if (!target && !handle) return typeAtCursor(step, text, submit);
  return actOnTarget(
    step,
    target,
    async (found) => {
      // Without Enter nothing is set off, so the check is left out.
      if (submit) await step.beforePress?.(found);
      return handle ? fillSecret(step, handle, found, submit) : writeIntoField(step, found, text);
    },
    // Never the text: the log is stored, and it may be a password.
    (name) => `${handle ? "Typed a secret of the vault" : "Typed"} into ${name}${submit ? " and pressed Enter" : ""}`,
  );
};

/** Some programs take their keys in a field that nobody sees, or in the cell that is chosen. Nothing is cleared there unasked: it might be the whole sheet. */
async function typeAtCursor(step: ToolStep, text: string, submit: boolean): Promise<string> {
  const { agent, action, signal } = step;
  const clearFirst = actionFlag(action, "clearFirst") ?? false;
  const replaced = actionText(action, "replaces");
  if (submit) await step.beforePress?.(null);
  // With "replaces", the words named there are exchanged; otherwise the text goes in at the
  // cursor, and what stands there is cleared only if "clearFirst" asks for it.
  const isTyped = replaced
    ? await replaceWords(step, { label: "What has the cursor", frame: [] }, replaced, { text, submit })
    : await agent.sendNativeTrustedText({ text, submit, clearFirst }, signal);
  // An object is a problem to report, while a plain false means that the typing was broken off and
  // is dealt with after the waits.
  if (typeof isTyped === "object") return withPage(step, `⚠️ ${isTyped.problem} In a code editor, write all of its text anew, with "clearFirst":true.`);
  // If the owner has taken over, the page is read only after they have let go of it.
  await agent.waitIfUserInControl(signal);
  signal.throwIfAborted();
  await agent.waitForNetworkAndDomIdle();
  if (!isTyped) return withPage(step, "⚠️ type was broken off. See how far it got.");
  agent.logActivity(action.tool, "Typed at the cursor");
  return withPage(step, "✅ Typed at the cursor.");
}
