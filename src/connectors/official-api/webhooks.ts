/*
 * Gives each workspace a token and uses it to collect and acknowledge, through the gateway, the
 * events that services have sent. Each exported call to the gateway goes through
 * `ensureWorkspaceWebhookToken` first, which finds or makes the token, keeps it, registers it and
 * takes over another one if the gateway answers with it. The token is kept in the project's
 * company stack, or in the key-value store where the workspace has no project. Failed answers of
 * the gateway come back as values: `ok: false`, false, or an empty list with an error.
 */
import { z } from "zod";
import { normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { activeWorkspaceId, projectOfWorkspace } from "./workspace.ts";

/**
 * Fields beyond these three are let through, and a `processed` that is no boolean becomes false,
 * so such an event counts as new.
 */
const eventSchema = z.looseObject({ id: z.string(), workspaceId: z.string(), processed: z.boolean().catch(false) });
/** Something that a service has sent for a workspace. */
export type WebhookEvent = z.infer<typeof eventSchema>;

const eventsSchema = z.object({ events: entriesOf(eventSchema) });
/**
 * What the gateway sends back has to pass the same test as a kept token; otherwise it is ignored
 * and the studio's own stays in use.
 */
const tokenSchema = z.object({ webhookToken: z.string().refine(isWebhookToken) });

function isWebhookToken(token: string | undefined): token is string {
  return token !== undefined && token.startsWith("whk_") && token.length >= 20;
}

function newToken(): string {
  // 24 bytes make 48 hex digits, 52 characters with the prefix. Without the padding, a byte such
  // as 5 would give one digit and the length would vary.
  return `whk_${Array.from(crypto.getRandomValues(new Uint8Array(24)), (byte) => byte.toString(16).padStart(2, "0")).join("")}`;
}

/** Of what belongs to no project. Services go on sending to the address that he has given them. */
const tokenKey = "daravor_webhook_token_v1";

function keptToken(workspaceId: string): string | undefined {
  const project = projectOfWorkspace(workspaceId);
  // A project without a token yields undefined, not the shared one, so it gets its own.
  return project ? project.companyStack?.webhookToken : (keyValueStore.read(tokenKey) ?? undefined);
}

async function keepToken(workspaceId: string, webhookToken: string): Promise<void> {
  const project = projectOfWorkspace(workspaceId);
  if (project) await projectHub.updateCompanyStackConfig(project.id, { webhookToken });
  else keyValueStore.write(tokenKey, webhookToken);
}

/**
 * `step` isn't encoded, because it may carry a query such as "events?unreadOnly=1".
 */
const pathOf = (workspaceId: string, step: string) => `/v1/webhooks/${encodeURIComponent(workspaceId)}/${step}`;

/** The token by which the gateway knows who collects a workspace's events. Registers it each time, for the gateway may have forgotten it. */
export async function ensureWorkspaceWebhookToken(workspace: string): Promise<{ workspaceId: string; webhookToken: string }> {
  const workspaceId = normalizeWorkspaceId(workspace);
  const known = keptToken(workspaceId);
  const webhookToken = isWebhookToken(known) ? known : newToken();
  // Kept before the gateway is asked: if registering fails, the next call finds the same token
  // instead of making another.
  if (webhookToken !== known) await keepToken(workspaceId, webhookToken);
  const answer = await askGateway(pathOf(workspaceId, "register"), { body: { webhookToken }, headers: { "X-Webhook-Token": webhookToken } });
  const given = answer.ok ? tokenSchema.safeParse(answer.body).data?.webhookToken : undefined;
  // An answer that failed or can't be read is no error here; the caller gets the token kept so
  // far.
  if (!given || given === webhookToken) return { workspaceId, webhookToken };
  await keepToken(workspaceId, given);
  return { workspaceId, webhookToken: given };
}

export async function rotateWorkspaceWebhookToken(workspace: string): Promise<{ ok: boolean; workspaceId: string; webhookToken: string }> {
  const { workspaceId, webhookToken } = await ensureWorkspaceWebhookToken(workspace);
  const next = newToken();
  // The gateway still knows the old token, so the header carries that one, and the body names
  // both.
  const answer = await askGateway(pathOf(workspaceId, "register"), {
    body: { rotate: true, webhookToken, newWebhookToken: next }, headers: { "X-Webhook-Token": webhookToken },
  });
  // The new token is kept only after the gateway has taken it. Kept earlier, it would replace one
  // that is still valid there.
  if (!answer.ok) return { ok: false, workspaceId, webhookToken };
  await keepToken(workspaceId, next);
  return { ok: true, workspaceId, webhookToken: next };
}

/** Where the owner tells a service to send its events. */
export function buildAuthenticatedWebhookUrl(workspace: string, first: string, second: string): string {
  return `${BrandConfig.activeCloudGatewayUrl}/v1/webhooks/${normalizeWorkspaceId(workspace)}/${encodeURIComponent(first)}/${encodeURIComponent(second)}`;
}

/** Where the gateway tells of none, `error` says why. */
export async function readWorkspaceWebhookEvents(workspace = activeWorkspaceId(), isUnreadOnly = false): Promise<{ events: WebhookEvent[]; error: string }> {
  const { workspaceId, webhookToken } = await ensureWorkspaceWebhookToken(workspace);
  const answer = await askGateway(pathOf(workspaceId, `events${isUnreadOnly ? "?unreadOnly=1" : ""}`), { headers: { "X-Webhook-Token": webhookToken } });
  if (!answer.ok) return { events: [], error: answer.error };
  const { data } = eventsSchema.safeParse(answer.body);
  // An error beside the empty list tells an unreadable answer from a workspace without events.
  return { events: data?.events ?? [], error: data ? "" : "Its maker's cloud gave no list of them." };
}

export async function pollWorkspaceWebhookEvents(workspace?: string, isUnreadOnly?: boolean): Promise<WebhookEvent[]> {
  // Drops the error, so a failed reading looks like no events.
  return (await readWorkspaceWebhookEvents(workspace, isUnreadOnly)).events;
}

export async function acknowledgeWorkspaceWebhookEvents(workspace: string, eventIds: readonly string[] = []): Promise<boolean> {
  const { workspaceId, webhookToken } = await ensureWorkspaceWebhookToken(workspace);
  return (await askGateway(pathOf(workspaceId, "ack"), { body: { eventIds }, headers: { "X-Webhook-Token": webhookToken } })).ok;
}
