import { z } from "zod";
import { typedAmount } from "#common/text/typed-number.ts";

/** Models write null for what nobody has told them. */
export const text = z.string().or(z.number().transform(String)).optional().catch(undefined);
/** "$1,200", "480 EUR" and "2.5 hours" too. */
export const number = z.preprocess(asWritten, z.coerce.number()).optional().catch(undefined);

/** Else null would count as 0. */
function asWritten(given: unknown): unknown {
  return typeof given === "string" ? typedAmount(given) : given ?? undefined;
}
