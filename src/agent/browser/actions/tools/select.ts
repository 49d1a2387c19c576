import { actionText } from "#conversation/protocol/agent-action.ts";
import { actOnTarget } from "../act-on-target.ts";
import { chooseOption } from "../../page/choose-option.ts";
import { callInPage } from "../../page/script-methods.ts";
import type { ToolHandler } from "../tool-step.ts";

export const select: ToolHandler = (step) => {
  const { agent, action, signal } = step;
  const option = actionText(action, "text", "option");
  return actOnTarget(
    step,
    actionText(action, "target"),
    async () => {
      if (signal.aborted || agent.controlMode === "user") return false;
      const answer = await callInPage(agent, chooseOption, [option]);
      if (!answer.ok) return { problem: answer.error };
      return answer.value || { problem: `It has no option "${option}".` };
    },
    (name) => `Chose "${option}" in ${name}`,
  );
};
