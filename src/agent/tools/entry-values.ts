import { z } from "zod";

/** Models write null for what nobody has told them. */
export const text = z.string().or(z.number().transform(String)).optional().catch(undefined);
/** "$1,200" too. */
export const number = z.preprocess(asWritten, z.coerce.number()).optional().catch(undefined);

/** Else null and "" would count as 0. */
function asWritten(given: unknown): unknown {
  const plain = typeof given === "string" ? given.replace(/[$,\s]/g, "") : given;
  return plain === "" || plain === null ? undefined : plain;
}
