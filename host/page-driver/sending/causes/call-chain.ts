import type { Protocol } from "devtools-protocol";
import { checksumOf } from "#common/text/checksum.ts";

/** What has led to a request, as far back as the browser has followed it. Code is named by its places: those say more than its names. */
export interface CallChain {
  /** The code that sent it, back to where a timer or an event began that. */
  sender: string;
  /** All code on the way that a timer has run, or that an answer of the server has begun. */
  timed: readonly string[];
  /** The code with which it began. "" if that was begun elsewhere, as by a message from a worker. */
  root: string;
  /** The function that the browser has called for that. */
  begunBy: Protocol.Runtime.CallFrame | undefined;
  /** The browser has called the code that sent it: for an event, or for something that was begun before anybody followed it. */
  isCalledByBrowser: boolean;
}

/** What was begun so before a press, no press can hurry. A promise can be kept because of it. */
const unhurried = new Set<string | undefined>(["setTimeout", "setInterval", "XMLHttpRequest.send"]);

export function chainOf(stack: Protocol.Runtime.StackTrace | undefined): CallChain | undefined {
  if (!stack) return undefined;
  const codes: string[] = [];
  const timed: string[] = [];
  const sender = new Set<string>();
  let isBegunElsewhere = false;
  let begunBy: CallChain["begunBy"];
  for (let step: Protocol.Runtime.StackTrace | undefined = stack; step; step = step.parent) {
    const code = checksumOf(step.callFrames.map(({ url, lineNumber, columnNumber }) => `${url}:${lineNumber}:${columnNumber}`).join("\n"));
    begunBy = step.callFrames.at(-1);
    if (timed.length === 0) sender.add(code);
    codes.push(code);
    if (unhurried.has(step.parent?.description)) timed.push(code);
    isBegunElsewhere ||= step.parentId !== undefined;
  }
  return { sender: [...sender].join(" "), timed, root: isBegunElsewhere ? "" : (codes.at(-1) ?? ""), begunBy: isBegunElsewhere ? undefined : begunBy, isCalledByBrowser: codes.length === 1 && !isBegunElsewhere };
}
