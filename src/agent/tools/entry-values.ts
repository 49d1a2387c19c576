import { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";
import { typedNumber } from "#common/text/typed-number.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** Models write null for what nobody has told them. */
export const text = z.string().or(z.number().transform(String)).optional().catch(undefined);
/** "$1,200" and "£480" too. */
export const number = z.preprocess(asWritten, z.coerce.number()).optional().catch(undefined);

/** Else null would count as 0. */
function asWritten(given: unknown): unknown {
  return typeof given === "string" ? typedNumber(given.replace(/[\p{Sc}\s]/gu, "")) : given ?? undefined;
}

const listMark = /^\s*(?:[-*•]|\d{1,3}[.)])\s+/;

/** The entries of a list, which models also write as a text with an entry a line, or, where there is only one, without a list around it. */
export function entriesIn(given: unknown): unknown[] {
  if (Array.isArray(given)) return given;
  if (typeof given !== "string") return given === undefined || given === null ? [] : [given];
  const parsed = parseJson(given);
  return Array.isArray(parsed) ? parsed : given.split("\n").map((line) => line.replace(listMark, "").trim()).filter(Boolean);
}

/** Without what the model knew nothing for: some fill in every field that an example has. */
export function filledIn(action: AgentAction): AgentAction {
  const isFilledIn = (value: unknown) => value !== null && !(typeof value === "string" && value.trim() === "");
  return { ...Object.fromEntries(Object.entries(action).filter(([, value]) => isFilledIn(value))), tool: action.tool };
}
