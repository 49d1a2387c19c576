import { z } from "zod";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { asksStudio, givesTurnBack } from "./bridge-messages.ts";

/** Chats and tabs come first. */
const settlingMs = 1200;
/** Until a message that could not be taken up is tried again. */
const restMs = 10_000;
/** More than the host lists: a message that is still listed must not come again. */
const mostRemembered = 1000;

const taken = storedRecord<readonly string[]>({
  key: "daravor_bridge_handled_fix_ids_v1",
  schema: entriesOf(z.string()),
  initial: [],
});

let lastTaken = Promise.resolve();
const waiting = new Set<string>();

/**
 * Takes up what coding programs have asked while no window was open, and from then on whatever comes, by whichever road.
 * Gives back what ends that.
 */
export function checkPendingOpenBridgeFixOnStartup(agent: DockedBrowserAgent): () => void {
  let seen: DockedBrowserAgent["bridgeMessages"] = [];
  let stop = () => {};
  let again: ReturnType<typeof setTimeout> | undefined;
  const takeUp = () => takeUpOpenMessages(agent, () => {
    clearTimeout(again);
    again = setTimeout(takeUp, restMs);
  });
  const takeUpNews = () => {
    if (agent.bridgeMessages === seen) return;
    seen = agent.bridgeMessages;
    takeUp();
  };
  const timer = setTimeout(() => {
    stop = agent.subscribe(takeUpNews);
    takeUpNews();
  }, settlingMs);
  return () => {
    clearTimeout(timer);
    clearTimeout(again);
    stop();
  };
}

/** Each message once, and in their order. */
function takeUpOpenMessages(agent: DockedBrowserAgent, onFailure: () => void): void {
  const handle = agent.zerudoravozFixHandler;
  if (!handle) return;
  const known = new Set(taken.getState());
  const news = agent.bridgeMessages.filter((message) => asksStudio(message) && !known.has(message.id) && !waiting.has(message.id));
  for (const message of news.toReversed()) {
    waiting.add(message.id);
    lastTaken = lastTaken.then(() => takeUpMessage(message, handle)).catch((error: unknown) => {
      console.error("[DaraVor Bridge] a message could not be taken up", error);
      waiting.delete(message.id);
      onFailure();
    });
  }
}

/** These count as taken. Gives those that were new. */
export function noteTaken(messages: readonly BridgeMessage[]): readonly BridgeMessage[] {
  const known = new Set(taken.getState());
  const news = messages.filter(({ id }) => !known.has(id));
  if (news.length > 0) taken.update((ids) => [...new Set([...news.map(({ id }) => id), ...ids])].slice(0, mostRemembered));
  return news;
}

async function takeUpMessage(message: BridgeMessage, handle: (message: BridgeMessage) => void): Promise<void> {
  if (givesTurnBack(message)) {
    const { title, content, projectPath } = message;
    const request = { summary: title || "Zerudoravoz Turn Complete", fullPayload: content };
    const project = projectInFolder(projectPath);
    // Of a project that the studio doesn't know, it has no turn to take back.
    if (project || !projectPath) await projectHub.completeCodingAgentTurnAndReclaimBaton({ ...request, ...(project && { projectId: project.id }) });
  }
  // The handler notes it as taken once the chat has it: should the window close before, the next one begins anew.
  handle(message);
}
