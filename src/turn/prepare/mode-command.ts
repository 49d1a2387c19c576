import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { browsing, saysToChangeNothing } from "#conversation/reading/changes-nothing.ts";

export interface ModeCommand {
  /** Missing where the prompt leaves the mode as it is. */
  explicitMode?: "plan" | "act";
  /** The prompt without a leading command, or what the command means by itself. */
  strippedCommandPrompt: string;
}

const planCommand = /^\/plan\b[\s:]*/i;
const actCommand = /^(?:\/act\b:?|⚡\uFE0F?\s*proceed\s*(?:&\s*)?execute\b)\s*/i;
/** Who dictates says no "/plan". */
const modeByName = /^\/?(?:(?:change|go|switch)(?: back)? (?:in)?to |stay in |turn on |use )?(?:the )?(act|plan)(?:ning)? mode(?: on)?$/i;
const endOfPlanMode = /^(?:(?:end|exit|get out of|leave|quit|stop|turn off) (?:the )?plan(?:ning)? mode|plan(?:ning)? mode off)$/i;

/** Whether a prompt asks to plan only, or to act on what was planned. Without a plan, the agent has only looked at something so far. */
export function parseModeCommand(prompt: string, hasPlan = true): ModeCommand {
  const said = bareOrder(prompt);
  // That alone doesn't carry out any plan.
  if (endOfPlanMode.test(said)) return { explicitMode: "act", strippedCommandPrompt: "Plan mode is off now. Say so, and begin nothing yet." };
  const [, named = ""] = modeByName.exec(said) ?? [];
  const text = named ? `/${named}` : prompt.trim();
  if (planCommand.test(text)) {
    const rest = text.replace(planCommand, "");
    return { explicitMode: "plan", strippedCommandPrompt: rest || "Create a clear step-by-step plan without making changes." };
  }
  if (actCommand.test(text)) {
    const rest = text.replace(actCommand, "");
    const order = hasPlan ? "Proceed and execute the approved plan." : "You may change things now: go on, and do what I asked you to look at.";
    return { explicitMode: "act", strippedCommandPrompt: rest || order };
  }
  const isPlanOnly = saysToChangeNothing(text) && !browsing.test(text);
  return { ...(isPlanOnly && { explicitMode: "plan" }), strippedCommandPrompt: text };
}
