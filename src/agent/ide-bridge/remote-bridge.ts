import { z } from "zod";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { noteTaken } from "./bridge-intake.ts";
import { takeBridgeUpdate } from "./bridge-state.ts";

const pollMs = 3500;

const origins = new WeakMap<BridgeMessage, string>();

/** Whoever has sent it hears from the other studio alone, also once the owner has left that. "" for a message of this one. */
export function remoteOriginOf(message: BridgeMessage): string {
  return origins.get(message) ?? "";
}

/** The bridge of another studio. */
export const remoteBridge = storedRecord({
  key: "daravor_remote_bridge_v1",
  schema: z.object({ address: z.string(), isKnown: z.boolean() }),
  initial: { address: "", isKnown: false },
});

/** Asks the other studio's bridge for news, as long as there is one. Gives back what ends that. */
export function pollRemoteBridge(agent: DockedBrowserAgent): () => void {
  let isAsking = false;
  const timer = setInterval(() => {
    if (isAsking || !/^https?:\/\//i.test(agent.remoteBridgeUrl)) return;
    isAsking = true;
    void poll(agent).catch(() => {}).finally(() => (isAsking = false));
  }, pollMs);
  return () => clearInterval(timer);
}

async function poll(agent: DockedBrowserAgent): Promise<void> {
  const { address, isKnown } = remoteBridge.getState();
  const news = await getShellBridge()?.bridgePollRemote?.(address);
  if (!news || remoteBridge.getState().address !== address) return;
  for (const message of news.messages) origins.set(message, address);
  if (!isKnown) {
    // What stood there before the owner joined the two was meant for the other one.
    noteTaken(news.messages);
    remoteBridge.update((current) => ({ ...current, isKnown: true }));
  }
  takeBridgeUpdate(agent, news);
}
