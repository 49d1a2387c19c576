import { z } from "zod";
import { createId } from "#common/ids.ts";
import { getAccountEmail, setAccountEmail } from "#platform/account-identity.ts";
import { offlineQueue, type OfflineItem } from "#platform/offline-queue.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { resolveAppVersion } from "../fleet/app-version.ts";

const ticketSchema = z.looseObject({
  id: z.coerce.string(), ticket_number: z.coerce.string(), subject: z.string().catch(""), status: z.string().catch(""), created_at: z.string().optional().catch(undefined),
  messages: z.array(z.looseObject({ senderName: z.string().catch(""), message: z.string().catch("") })).catch([]),
});
/** A ticket as the support service keeps it. */
export type StoredTicket = z.infer<typeof ticketSchema>;

const newTicketSchema = z.object({
  name: z.string(), email: z.string(), category: z.string(), priority: z.string(), subject: z.string(), description: z.string(), appVersion: z.string(), osInfo: z.string(),
});
export type SupportTicket = z.infer<typeof newTicketSchema>;

const listSchema = z.object({ tickets: z.array(ticketSchema) });
const filedSchema = z.object({ ticket: ticketSchema });
const refusalSchema = z.object({ error: z.string().min(1) });
const kind = "support_ticket";

export const usualEmail = getAccountEmail;

/** Null where the service doesn't tell. */
export async function readTickets(email: string): Promise<StoredTicket[] | null> {
  const answer = await askGateway(`/v1/support/tickets?email=${encodeURIComponent(email)}`, { email });
  return (answer.ok && listSchema.safeParse(answer.body).data?.tickets) || null;
}

export function newTicket(form: Pick<SupportTicket, "email" | "category" | "priority" | "subject" | "description">): SupportTicket {
  return {
    ...form, name: senderName(form.email, "Vyra Bot User"), subject: form.subject.trim(), description: form.description.trim(),
    appVersion: resolveAppVersion(), osInfo: navigator.userAgent,
  };
}

export async function fileTicket(ticket: SupportTicket): Promise<{ status: string; ticket?: StoredTicket }> {
  setAccountEmail(ticket.email);
  const answer = await send(ticket);
  const filed = answer.ok ? filedSchema.safeParse(answer.body).data?.ticket : undefined;
  if (filed) return { status: `✅ Submitted ${filed.ticket_number}! You can track replies right below.`, ticket: filed };
  if (!answer.ok && answer.status === undefined) {
    offlineQueue.update((items) => [...items, { id: createId("ticket"), kind, payload: ticket, queuedAt: Date.now() }]);
    return { status: "Saved ticket locally — will sync when online." };
  }
  return { status: refusalSchema.safeParse(answer.body).data?.error ?? "Submitted to local support queue." };
}

export async function replyToTicket(ticketId: string, email: string, message: string): Promise<boolean> {
  return (await askGateway("/v1/support/tickets/customer-reply", { email, body: { ticketId, email, senderName: senderName(email, "Customer"), message } })).ok;
}

/** Sends what was written without a connection. Gives back what ends that. */
export function sendWaitingTickets(): () => void {
  return onWindowEvent("quendrel-flush-offline-queue", ({ items }) => void sendAll(items.filter((item) => item.kind === kind)));
}

async function sendAll(items: readonly OfflineItem[]): Promise<void> {
  for (const { id, payload } of items) {
    const { data: ticket } = newTicketSchema.safeParse(payload);
    const answer = ticket ? await send(ticket) : null;
    // One that the service refuses would be refused for ever.
    const isOver = answer === null || answer.ok || answer.status !== undefined;
    if (isOver) offlineQueue.update((waiting) => waiting.filter((item) => item.id !== id));
  }
}

function send(ticket: SupportTicket) {
  const { name, email, subject, description, category } = ticket;
  if (category === "feature_request") {
    void askGateway("/v1/features", { email, body: { author_name: name, author_email: email, category, title: subject, description } });
  }
  return askGateway("/v1/support/tickets", { email, body: ticket });
}

function senderName(email: string, instead: string): string {
  return loadSettings().ownerName || email.split("@")[0] || instead;
}
