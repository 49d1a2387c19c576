import { z } from "zod";
import { doorTokenHeader, meetAnswerSchema, meetPath, pairAnswerSchema, pairPath, type MeetRequest, type PairAnswer, type PairRequest } from "#common/fleet/door-protocol.ts";
import { SharedCode } from "./shared-code.ts";

/** Both sides calculate for a while, on a busy machine for seconds. */
const pairingPatienceMs = 20_000;
const refusalSchema = z.object({ error: z.string().min(1).max(300) });

/** Lets this studio in at the one that shows the code, in place of the token that it had there. Throws a reason for the owner. */
export async function pairWith(address: string, code: string, deviceName: string, formerToken = ""): Promise<PairAnswer> {
  const own = new SharedCode(code, new URL(address).host);
  const { publicKey, proof } = await ask(address + meetPath, { publicKey: own.publicKey } satisfies MeetRequest, meetAnswerSchema);
  const proofs = own.proofs(publicKey);
  if (proof !== proofs.door) throw new Error("This isn't the code that the studio at this address shows.");
  return ask(address + pairPath, { secret: proofs.device, deviceName } satisfies PairRequest, pairAnswerSchema, formerToken);
}

async function ask<Schema extends z.ZodType>(address: string, body: object, schema: Schema, token = ""): Promise<z.output<Schema>> {
  const answer = await fetch(address, {
    method: "POST", headers: { "content-type": "application/json", ...(token && { [doorTokenHeader]: token }) }, body: JSON.stringify(body), redirect: "error", signal: AbortSignal.timeout(pairingPatienceMs),
  }).catch(() => null);
  if (!answer) throw new Error(`${new URL(address).host} doesn't answer. Is the studio's door open there?`);
  const read: unknown = await answer.json().catch(() => null);
  const { data } = schema.safeParse(read);
  if (!answer.ok || data === undefined) throw new Error(refusalSchema.safeParse(read).data?.error ?? "There is no studio at this address.");
  return data;
}
