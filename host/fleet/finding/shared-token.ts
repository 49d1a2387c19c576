import { createHash, createHmac, randomBytes } from "node:crypto";
import { provePath, proofSchema, type ProofRequest } from "#common/fleet/door-protocol.ts";
import { isSameSecret } from "../../vault/same-secret.ts";
import { askDoor } from "./ask-door.ts";

/*
 * Any device in the network can say that it is one of the owner's studios, and would then get its token. So both show first that
 * they know it, without telling it. The address is a part of that: what one door answers is worth nothing at another.
 */

type Side = "asks" | "answers";

/** Whether the door at the address belongs to the studio that has given out the token. */
export async function knowsToken(address: string, token: string, patienceMs?: number): Promise<boolean> {
  if (!token) return false;
  const [hash, nonce, host] = [hashOf(token), randomBytes(16).toString("hex"), new URL(address).host];
  const body: ProofRequest = { nonce, proof: prove(hash, "asks", nonce, host) };
  const answer = await askDoor(address, provePath, proofSchema, { body, ...(patienceMs && { patienceMs }) });
  return answer !== null && isSameSecret(answer.proof, prove(hash, "answers", nonce, host));
}

/** Null for somebody who knows none of the tokens. */
export function answerProof({ nonce, proof }: ProofRequest, host: string, tokenHashes: readonly string[]): string | null {
  const hash = tokenHashes.find((known) => isSameSecret(proof, prove(known, "asks", nonce, host)));
  return hash === undefined ? null : prove(hash, "answers", nonce, host);
}

function prove(tokenHash: string, side: Side, nonce: string, host: string): string {
  return createHmac("sha256", tokenHash).update(`${side} ${nonce} ${host.toLowerCase()}`).digest("hex");
}

function hashOf(token: string): string {
  return createHash("sha256").update(token).digest("hex");
}
