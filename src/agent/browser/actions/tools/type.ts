import { actionText } from "#conversation/protocol/agent-action.ts";
import { actOnTarget } from "../act-on-target.ts";
import type { ToolHandler } from "../tool-step.ts";

export const type: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  const text = typeof action.text === "string" ? action.text : "";
  const submit = action.submit === true || action.submit === "true";
  const clearFirst = action.clearFirst !== false;
  return actOnTarget(
    step,
    actionText(action, "target"),
    ({ x, y }) => agent.sendNativeTrustedText({ x, y, text, submit, clearFirst }, signal),
    // Never the text: the log is stored, and it may be a password.
    (name) => `Typed into ${name}${submit ? " and pressed Enter" : ""}`,
  );
};
