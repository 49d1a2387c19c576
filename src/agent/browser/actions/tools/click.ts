import { actionFlag, actionText } from "#conversation/protocol/agent-action.ts";
import { actOnTarget } from "../act-on-target.ts";
import type { ToolHandler } from "../tool-step.ts";

export const click: ToolHandler = (step) => {
  const { agent, action, signal } = step;
  const isDouble = actionFlag(action, "double") ?? false;
  return actOnTarget(
    step,
    actionText(action, "target", "text"),
    ({ x, y }) => agent.sendNativeTrustedClick(x, y, signal, { isDouble }),
    (name) => `${isDouble ? "Double-clicked" : "Clicked"} ${name}`,
  );
};
