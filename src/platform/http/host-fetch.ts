/*
 * Sends a call to an outside service by way of the studio's host: address, method and headers
 * travel packed in one header of a POST, while the body goes along as it is. The reply tells the
 * service's status and headers in a header of the same name, from which a Response is built as if
 * the page had made the call. Where the host itself fails or refuses, a HostRefusal is thrown
 * instead.
 */
import {
  outOfReachStatus, outsideFetchPath, outsideHeader, readOutsideHeader, writeOutsideHeader, type OutsideAnswer,
} from "#common/net/outside-call.ts";
import { hostPassHeader } from "#common/operations/host-socket.ts";
import { hostPass } from "../shell/host-pass.ts";

/**
 * The Response constructor throws when one of these statuses comes with a body, even an empty one.
 */
const statusesWithoutBody = new Set([204, 205, 304]);

/** `fetch`, made by the host: for services that refuse calls from pages, and for the local network. */
export async function fetchThroughHost(address: string, init: RequestInit, isOwnersAddress: boolean): Promise<Response> {
  const call = {
    address,
    method: init.method ?? "GET",
    headers: Object.fromEntries(new Headers(init.headers)),
    isOwnersAddress,
  };
  const reply = await fetch(outsideFetchPath, {
    method: "POST",
    headers: { [outsideHeader]: writeOutsideHeader(call), [hostPassHeader]: hostPass() },
    body: init.body,
    signal: init.signal,
  }).catch(() => {
    throw new HostRefusal("The studio's host does not answer. Start it again.", true);
  });
  const answer = readOutsideHeader(reply.headers.get(outsideHeader)) as OutsideAnswer | null;
  // Without that header the reply is the host's own, so an error status of the service is not
  // taken for a refusal.
  if (!answer) throw new HostRefusal(await reasonIn(reply), reply.status === outOfReachStatus);
  return new Response(statusesWithoutBody.has(answer.status) ? null : reply.body, answer);
}

async function reasonIn(reply: Response): Promise<string> {
  // Plain text is passed on as the reason; anything else, such as a page of HTML, is replaced by a
  // sentence with the status.
  const isForOwner = reply.headers.get("content-type")?.startsWith("text/plain");
  return isForOwner ? reply.text() : `The studio's host refused the call (status ${reply.status}). Open the studio anew.`;
}

/** The host could not or would not make the call; the message is for the owner. */
export class HostRefusal extends Error {
  /**
   * True when the host does not answer or replies with outOfReachStatus, false for its other
   * refusals.
   */
  readonly isOutOfReach: boolean;

  constructor(message: string, isOutOfReach: boolean) {
    super(message);
    this.isOutOfReach = isOutOfReach;
  }
}
