import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";

/** What the work gives, or in what words it failed. */
export async function outcomeOf<Success extends object>(work: () => Promise<Success>): Promise<Outcome<Success>> {
  try {
    const success: Success = await work();
    return { ok: true, ...success };
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
}
