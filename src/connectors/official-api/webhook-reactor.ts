import { z } from "zod";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { pollWorkspaceWebhookEvents } from "./webhooks.ts";

/** The window that looks may be another browser's. */
const reading = storedRecord({ key: "daravor_service_events_v1", schema: z.object({ isOn: z.boolean().optional() }), initial: {} });
const earlierKey = "daravor_webhook_autoreact";
const pauseMs = 300_000;

const announced = new Set<string>();
let timer: ReturnType<typeof setInterval> | undefined;

/** Whether the studio looks at what services send without being asked. */
export function isAutoReactEnabled(): boolean {
  return reading.getState().isOn ?? keyValueStore.read(earlierKey) === "1";
}

/** The reactor of the main window sees it at its next look, whichever window it was set in. */
export function setAutoReactEnabled(isOn: boolean): void {
  reading.update(() => ({ isOn }));
}

export function startBackgroundWebhookReactor(): void {
  timer ??= setInterval(() => void announceNewEvents(), pauseMs);
}

export function stopBackgroundWebhookReactor(): void {
  clearInterval(timer);
  timer = undefined;
}

async function announceNewEvents(): Promise<void> {
  if (!isAutoReactEnabled()) return;
  const events = (await pollWorkspaceWebhookEvents(undefined, true)).filter(({ id, processed }) => !processed && !announced.has(id));
  const [first] = events;
  if (!first) return;
  for (const { id } of events) announced.add(id);
  sendWindowEvent("daravor-webhook-received", { workspaceId: first.workspaceId, events });
}
