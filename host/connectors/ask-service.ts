import type { IncomingMessage } from "node:http";
import { sendableHeaders } from "#common/net/outside-call.ts";
import { callPublicAddress, describeFailure, Refusal } from "../server/outside-fetch.ts";
import type { ServiceRequest } from "./service-request.ts";

interface ServiceAnswer {
  status: number;
  /** Read from JSON where it is that. */
  data: unknown;
}

/** Rejects with a reason in words for the owner. */
export type Ask = (name: string, request: ServiceRequest) => Promise<ServiceAnswer>;

/** Asking for less may help: the answer was too long, or took too long. */
export class TooMuchAsked extends Error {}

const servicePatienceMs = 25_000;
const largestAnswer = 4_000_000;

export const askService: Ask = async (name, { address, method, headers, body, onlyReads = method === "GET" }) => {
  const signal = AbortSignal.timeout(servicePatienceMs);
  try {
    const answer = await callPublicAddress({ address, method, headers: sendableHeaders(headers), body: Buffer.from(body) }, signal);
    return { status: answer.statusCode ?? 0, data: readAnswer(await textOf(answer)) };
  } catch (error) {
    const mayBeDone = onlyReads ? "" : " It may have been done all the same: look there before you try again.";
    if (signal.aborted) throw new TooMuchAsked(`${name} didn't answer within ${servicePatienceMs / 1000} s.${mayBeDone}`, { cause: error });
    throw error instanceof Refusal || error instanceof TooMuchAsked ? error : new Error(describeFailure(address, error), { cause: error });
  }
};

async function textOf(answer: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of answer) {
    size += (piece as Buffer).length;
    if (size > largestAnswer) throw new TooMuchAsked("The answer is too long. Ask for less at once.");
    pieces.push(piece as Buffer);
  }
  return Buffer.concat(pieces).toString();
}

function readAnswer(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
