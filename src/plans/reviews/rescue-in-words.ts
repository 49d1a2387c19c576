import { stepInWords } from "#common/tools/step-in-words.ts";
import { parseRescueOutput } from "./stuck-step-rescue.ts";

/** What another model has advised for a step that got stuck, as its owner can read it. */
export function rescueInWords(reply: string): string {
  const { vyraActionJson = "", macroStep } = parseRescueOutput(reply);
  const said = reply.replace(/<(vyra_action|selector_recipe)>[^]*?<\/\1>/gi, "").trim();
  const name = macroStep?.exactText || macroStep?.ariaName || "";
  const tool = /"tool"\s*:\s*"(\w+)"/.exec(vyraActionJson)?.[1];
  const advice = tool && `It advised: ${stepInWords(name ? `${tool} ${JSON.stringify(name)}` : tool, false)}.`;
  return [advice, said].filter(Boolean).join("\n\n");
}
