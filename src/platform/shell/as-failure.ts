import { reasonOf } from "#common/text/reason-of.ts";

/** The answer of a call that was broken off: `call.catch(asFailure)`. */
export function asFailure(error: unknown): { ok: false; error: string } {
  return { ok: false, error: reasonOf(error) };
}
