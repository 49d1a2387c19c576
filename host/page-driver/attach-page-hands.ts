import { setTimeout as sleep } from "node:timers/promises";
import { isWebSearch } from "#common/net/web-search.ts";
import type { ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { AgentInput } from "./agent-input.ts";
import { openClosedParts } from "./closed-parts.ts";
import { findFocusedField } from "./focused-field.ts";
import { NetworkActivity } from "./network-activity.ts";
import { OwnerInput } from "./owner-input.ts";
import { PageDocument } from "./page-document.ts";
import { PageFrames } from "./page-frames.ts";
import type { PageHands } from "./page-hands.ts";
import { PageReports } from "./page-reports.ts";
import { PageScripts } from "./page-scripts.ts";
import { isMessage } from "./sending/field-messages.ts";
import { LoadingRequests } from "./sending/loading-requests.ts";
import { SendingHold } from "./sending/sending-hold.ts";
import { StrangeSites } from "./sending/strange-sites.ts";

const captureLimitMs = 10_000;

/** Calls back for the page itself and for each of its frames that has a session of its own. */
type EachFrame = (listener: (frame: DevToolsSession) => void) => void;

/** To be called at once when a page is attached, while it still waits to begin. */
export function attachPageHands(
  session: DevToolsSession,
  eachFrame: EachFrame,
  readClipboard: () => Promise<string>,
  strangeSites = new StrangeSites(),
): PageHands {
  const reports = new PageReports();
  let address = "";
  const document = new PageDocument(session, (url) => {
    address = url;
    reports.tell({ type: "address", url });
  });
  const scripts = new PageScripts(session, document);
  const network = new NetworkActivity(session);
  const ownerInput = new OwnerInput(session);
  const agentInput = new AgentInput(session, document);
  const loading = new LoadingRequests(session);
  const sending = new SendingHold(() => address, loading, strangeSites);
  strangeSites.hear(session, () => address);
  const frames = new Set<DevToolsSession>();
  const innerFrames = new PageFrames(session, document);
  eachFrame((frame) => {
    frames.add(frame);
    sending.hear(frame);
    innerFrames.hear(frame);
    openClosedParts(frame);
    reports.hear(frame, readClipboard, ownerInput);
  });
  prepare(session, document).catch(() => {});

  /** Whoever gets a message may know from whom. Where the keys go shows only after the click, in a frame even later. */
  const heedMessage = (text: string) => {
    let isSettled = isWebSearch(address);
    return async () => {
      if (isSettled) return;
      const field = await findFocusedField(session, frames).catch(() => undefined);
      isSettled = field !== null;
      if (field === undefined || isMessage(text, field)) strangeSites.introduce(address);
    };
  };

  return {
    runScript: (request, way = []) => (way.length > 0 ? innerFrames.run(request, way) : scripts.run(request)),
    dispatch: (event) => {
      loading.end();
      if (isOwnersDeed(event, sending.isHolding)) {
        sending.giveWay();
        strangeSites.introduce(address);
      }
      ownerInput.dispatch(event);
    },
    perform: (input, checkBeforeKey) => {
      loading.end();
      sending.giveWay();
      // Only what is typed out of the vault is checked so.
      const isLookUp = sending.isHolding && !checkBeforeKey;
      if (isLookUp) strangeSites.lookUp(address, input);
      else strangeSites.introduce(address);
      return agentInput.perform(input, isLookUp ? heedMessage(input.text ?? "") : checkBeforeKey);
    },
    focusedField: () => findFocusedField(session, frames),
    cancelInput: () => agentInput.cancel(),
    inputSignal: () => agentInput.signal,
    waitNetworkIdle: (timeoutMs, quietWindowMs) => network.waitIdle(timeoutMs, quietWindowMs),
    sending,
    capture: () => capture(session),
    selectedText: async () => {
      const reply = await scripts.run({ world: "agent", script: "daravorSelectedText()", timeoutMs: 2000 });
      return reply.ok && typeof reply.result === "string" ? reply.result : "";
    },
    onReport: (listener) => reports.subscribe(listener),
  };
}

/** He clicks and types at any time. A key that writes nothing may also be the agent's, while it looks something up. */
function isOwnersDeed(event: ViewInputEvent, isLookUp: boolean): boolean {
  if (event.type === "keyDown") return event.key.length === 1 || !isLookUp;
  return event.type === "mouseDown" || event.type === "insertText" || event.type === "composition";
}

/** The page begins right after these were sent, so none may wait for another. */
async function prepare(session: DevToolsSession, document: PageDocument): Promise<void> {
  await Promise.all([
    session.send("Page.enable"),
    session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
    // The browser keeps only the newest answers, for those who want to know what the page's back end tells it.
    session.send("Network.enable", { maxTotalBufferSize: 2_000_000, maxResourceBufferSize: 200_000 }),
    document.load(session),
  ]);
}

async function capture(session: DevToolsSession): ReturnType<PageHands["capture"]> {
  const picture = session.send("Page.captureScreenshot", { format: "png" }).catch((error: Error) => error.message);
  const answer = await Promise.race([picture, sleep(captureLimitMs, "The page gave no picture in time.", { ref: false })]);
  return typeof answer === "string"
    ? { ok: false, error: answer }
    : { ok: true, dataUrl: `data:image/png;base64,${answer.data}` };
}
