import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserPage } from "../browser/browser-page.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { AgentInput } from "./agent-input.ts";
import { openClosedParts } from "./closed-parts.ts";
import { DrawnPage } from "./drawn-page.ts";
import { findFocusedField } from "./focused-field.ts";
import { hitsControl } from "./hits-control.ts";
import { NetworkActivity } from "./network-activity.ts";
import { OwnerInput } from "./owner-input.ts";
import { OwnersHand } from "./owners-hand.ts";
import { hearSignIns } from "./owners-sign-ins.ts";
import { PageDocument } from "./page-document.ts";
import { PageFrames } from "./page-frames.ts";
import type { PageHands, PictureFormat } from "./page-hands.ts";
import { PageReports } from "./page-reports.ts";
import { PageScripts } from "./page-scripts.ts";
import { SendingHold } from "./sending/sending-hold.ts";

const captureLimitMs = 10_000;
/** The pointer and the wheel only pass over the page. */
const pressingEvents = new Set(["mouseDown", "keyDown", "insertText", "composition"]);

/** Calls back for the page itself and for each of its frames that has a session of its own. */
type EachFrame = (listener: (frame: DevToolsSession) => void) => void;

/** They send for the page, too: without them it can't be held. */
type PageWorkers = Pick<BrowserPage, "eachWorker" | "siteWorkers">;

/**
 * To be called at once when a page is attached, while it still waits to begin. `isOwners`: it stands in a window of the owner's own browser, where he
 * works without the host, and sites look for whatever is laid into their pages.
 */
export function attachPageHands(
  session: DevToolsSession,
  eachFrame: EachFrame,
  readClipboard: () => Promise<string>,
  workers?: PageWorkers,
  isOwners = false,
): PageHands {
  const reports = new PageReports();
  let address = "";
  const document = new PageDocument(session, (url) => {
    address = url;
    reports.saidLeaving = "";
    reports.tell({ type: "address", url });
  });
  const scripts = new PageScripts(session, document);
  const network = new NetworkActivity(session);
  const ownersHand = new OwnersHand(() => sending.giveToOwner());
  const inputSession = isOwners ? ownersHand.exceptFor(session) : session;
  const ownerInput = new OwnerInput(inputSession);
  const agentInput = new AgentInput(inputSession, document, reports);
  const sending = new SendingHold({ session, addressOf: () => address, hasLink: (url) => hasLink(scripts, url), hasPicture: (url) => hasPicture(scripts, url), isOwners }, workers?.siteWorkers);
  const frames = new Set<DevToolsSession>();
  const innerFrames = new PageFrames(session, document);
  eachFrame((frame) => {
    frames.add(frame);
    sending.hear(frame);
    if (workers && frame !== session) tellOfRequests(frame);
    innerFrames.hear(frame);
    openClosedParts(frame);
    reports.hear(frame, readClipboard, ownerInput);
    if (isOwners) ownersHand.hear(frame);
    else hearSignIns(frame, (url, hasTyped) => reports.tell({ type: "signed-in", url, hasTyped }));
  });
  workers?.eachWorker((worker) => {
    sending.hearWorker(worker);
    tellOfRequests(worker);
  });
  prepare(session, document).catch(() => {});

  return {
    runScript: (request, way = []) => (way.length > 0 ? innerFrames.run(request, way) : scripts.run(request)),
    dispatch: (event, isMade = false) => {
      const isPress = pressingEvents.has(event.type);
      if (isPress && isMade) sending.giveWay();
      if (event.type === "wheel" && !isMade) sending.noteOwnersScroll();
      const findControl = event.type === "mouseDown" ? () => hitsControl(session, event) : undefined;
      ownerInput.dispatch(event, isPress && !isMade ? sending.giveToOwner(findControl) : undefined);
    },
    perform: (input, checkBeforeKey) => {
      sending.giveWay();
      return agentInput.perform(input, checkBeforeKey);
    },
    focusedField: () => findFocusedField(session, frames),
    cancelInput: () => agentInput.cancel(),
    inputSignal: () => agentInput.signal,
    waitNetworkIdle: (timeoutMs, quietWindowMs) => network.waitIdle(timeoutMs, quietWindowMs),
    sending,
    get saidLeaving() { return reports.saidLeaving; },
    get ownerWorkedAt() { return ownersHand.lastPressAt; },
    drawn: new DrawnPage(session),
    capture: (format = "png") => capture(session, format),
    onReport: (listener) => reports.subscribe(listener),
  };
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

function tellOfRequests(session: DevToolsSession): void {
  session.send("Network.enable", { maxTotalBufferSize: 0 }).catch(() => {});
}

function hasLink(scripts: PageScripts, address: string): Promise<boolean> {
  return isTrue(scripts, `Array.from(document.links, ({ href }) => href.split("#")[0]).includes(${JSON.stringify(address)})`);
}

function hasPicture(scripts: PageScripts, address: string): Promise<boolean> {
  return isTrue(scripts, `Array.from(document.images).some(({ src, currentSrc }) => [src, currentSrc].includes(${JSON.stringify(address)}))`);
}

async function isTrue(scripts: PageScripts, script: string): Promise<boolean> {
  const reply = await scripts.run({ world: "agent", script, timeoutMs: 500 });
  return reply.ok && reply.result === true;
}

async function capture(session: DevToolsSession, format: PictureFormat): ReturnType<PageHands["capture"]> {
  const picture = session.send("Page.captureScreenshot", { format }).catch((error: Error) => error.message);
  const answer = await Promise.race([picture, sleep(captureLimitMs, "The page gave no picture in time.", { ref: false })]);
  return typeof answer === "string"
    ? { ok: false, error: answer }
    : { ok: true, dataUrl: `data:image/${format};base64,${answer.data}` };
}
