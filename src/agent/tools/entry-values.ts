import { z } from "zod";
import { saysNothing } from "#common/text/says-nothing.ts";
import { typedAmount } from "#common/text/typed-number.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** Models write null for what nobody has told them. */
export const text = z.string().or(z.number().transform(String)).optional().catch(undefined);
/** "$1,200", "480 EUR" and "2.5 hours" too. */
export const number = z.preprocess(asWritten, z.coerce.number()).optional().catch(undefined);

/** Else null would count as 0. */
function asWritten(given: unknown): unknown {
  return typeof given === "string" ? typedAmount(given) : given ?? undefined;
}

/** Without what the model knew nothing for: some fill in every field that an example has. */
export function filledIn(action: AgentAction): AgentAction {
  const isFilledIn = (value: unknown) => !saysNothing(String(value)) && !(typeof value === "string" && value.trim() === "");
  return { ...Object.fromEntries(Object.entries(action).filter(([, value]) => isFilledIn(value))), tool: action.tool };
}
