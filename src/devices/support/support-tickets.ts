/*
 * Files support tickets through the gateway and keeps those that can't go now in the shared
 * offline queue. New tickets and waiting ones take the same path: `send` asks the service,
 * `mayGoLater` decides whether the ticket stays queued, and `filingOf` words any final answer.
 * What a late sending brought is left in `sentLater`, since no form is waiting for it by then.
 * Both paths run under `inTurn`, so that checking the queue, sending and changing the queue belong
 * together.
 */
import { z } from "zod";
import { createId } from "#common/ids.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { getAccountEmail, setAccountEmail } from "#platform/account-identity.ts";
import { offlineQueue, type OfflineItem } from "#platform/offline-queue.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { askGateway, isGatewayOpen, type GatewayAnswer } from "#settings/ask-gateway.ts";
import { currentSettings, loadSettings } from "#settings/settings-store.ts";
import { resolveAppVersion } from "../fleet/app-version.ts";
import { deviceFleetManager } from "../fleet/device-fleet-manager.ts";

/**
 * A number becomes text here, so a `ticket_number` of 1042 reads as "1042". An odd subject or
 * status turns into "", and one message that isn't an object empties the whole list of messages,
 * but the ticket itself survives.
 */
const ticketSchema = z.looseObject({
  id: z.coerce.string(), ticket_number: z.coerce.string(), subject: z.string().catch(""), status: z.string().catch(""), created_at: z.string().optional().catch(undefined),
  messages: z.array(z.looseObject({ senderName: z.string().catch(""), message: z.string().catch("") })).catch([]),
});
/** A ticket as the support service keeps it. */
export type StoredTicket = z.infer<typeof ticketSchema>;

/**
 * Also reads tickets back out of the offline queue, so a new required field would make those that
 * wait already unreadable, and `sendWaiting` drops such entries.
 */
const newTicketSchema = z.object({
  name: z.string(), email: z.string(), category: z.string(), priority: z.string(), subject: z.string(), description: z.string(), appVersion: z.string(), osInfo: z.string(),
});
export type SupportTicket = z.infer<typeof newTicketSchema>;

const listSchema = z.object({ tickets: entriesOf(ticketSchema) });
const filedSchema = z.object({ ticket: ticketSchema });
/**
 * An empty `error` counts as none, so that `filingOf` falls back to a sentence of its own.
 */
const refusalSchema = z.object({ error: z.string().min(1) });
const kind = "support_ticket";
const againMs = 60_000;

export const usualEmail = getAccountEmail;

interface Filing {
  /** What the owner reads of it. */
  status: string;
  /**
   * Missing while the ticket waits, after a refusal, and when the answer holds no readable ticket.
   */
  ticket?: StoredTicket;
}

/** The newest ticket that was written without a connection and has reached the service since. Its form may stand in another window. */
export const sentLater = storedRecord<({ written: Pick<SupportTicket, "subject" | "description"> } & Filing) | null>({
  key: "daravor_ticket_sent_later_v1",
  schema: z.object({ written: newTicketSchema.pick({ subject: true, description: true }), status: z.string(), ticket: ticketSchema.optional() }).nullable(),
  initial: null,
});

/** Null where the service doesn't tell. */
export async function readTickets(email: string): Promise<StoredTicket[] | null> {
  // Without the encoding, a plus sign in the address would be read as a space.
  const answer = await askGateway(`/v1/support/tickets?email=${encodeURIComponent(email)}`, { email });
  // An empty list is truthy, so an owner without tickets gets `[]`, and null is left for a failed
  // or unreadable answer.
  return (answer.ok && listSchema.safeParse(answer.body).data?.tickets) || null;
}

/**
 * The trimmed texts have to come after the spread to replace the form's. `fileTicket` compares
 * them exactly, so blank space at the ends doesn't make another ticket.
 */
export function newTicket(form: Pick<SupportTicket, "email" | "category" | "priority" | "subject" | "description">): SupportTicket {
  return {
    ...form, name: senderName(form.email, "Vyra Bot User"), subject: form.subject.trim(), description: form.description.trim(),
    appVersion: resolveAppVersion(), osInfo: navigator.userAgent,
  };
}

export async function fileTicket(ticket: SupportTicket): Promise<Filing> {
  // Whoever is signed in keeps his data under his own name, wherever he wants the answer.
  if (!deviceFleetManager.getState().masterAccount.signedIn) setAccountEmail(ticket.email);
  // The form keeps its text, so he may send again what waits already.
  const isSame = ({ payload }: OfflineItem) => {
    // A payload that can't be read gives undefined twice, which equals no ticket's text, so that
    // entry isn't taken for this one.
    const { subject, description } = newTicketSchema.safeParse(payload).data ?? {};
    return subject === ticket.subject && description === ticket.description;
  };
  const isKnown = () => offlineQueue.getState().some((item) => item.kind === kind && isSame(item));
  // Has to be read before the turn comes: afterwards, an entry that was sent meanwhile looks like
  // one that never waited.
  const wasWaiting = isKnown();
  return inTurn(async () => {
    const sent = sentLater.getState();
    // Without `wasWaiting`, a new ticket with the words of the one last sent would get that old
    // result and never be filed.
    const isSentNow = wasWaiting && !isKnown() && sent?.written.subject === ticket.subject && sent.written.description === ticket.description;
    return isSentNow ? sent : sendOrKeep(ticket, isSame);
  });
}

async function sendOrKeep(ticket: SupportTicket, isSame: (item: OfflineItem) => boolean): Promise<Filing> {
  const answer = await send(ticket);
  const isWaiting = mayGoLater(answer);
  // Entries with the same text go in either case, and at most one comes back. Pressing the button
  // twice without a connection thus leaves one entry, under the second id. Other kinds in the
  // queue stay.
  offlineQueue.update((items) => [
    ...items.filter((item) => item.kind !== kind || !isSame(item)), ...(isWaiting ? [{ id: createId("ticket"), kind, payload: ticket, queuedAt: Date.now() }] : []),
  ]);
  return isWaiting ? { status: "Saved ticket locally — will sync when online." } : filingOf(answer);
}

function filingOf(answer: GatewayAnswer): Filing {
  const filed = answer.ok ? filedSchema.safeParse(answer.body).data?.ticket : undefined;
  if (filed) return { status: `✅ Submitted ${filed.ticket_number}! You can track replies right below.`, ticket: filed };
  const refusal = refusalSchema.safeParse(answer.body).data?.error;
  return { status: refusal ?? (answer.ok ? "Submitted to local support queue." : "The support service didn't take the ticket. Your text is still here.") };
}

export async function replyToTicket(ticketId: string, email: string, message: string): Promise<boolean> {
  return (await askGateway("/v1/support/tickets/customer-reply", { email, body: { ticketId, email, senderName: senderName(email, "Customer"), message } })).ok;
}

/** Sends what was written without a connection, each ticket once. Gives back what ends that. */
export function sendWaitingTickets(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isSending = false;
  const waiting = () => (isGatewayOpen() ? offlineQueue.getState().filter((item) => item.kind === kind) : []);
  // The network may be there while the service isn't.
  const tryLater = () => {
    clearTimeout(timer);
    // Each removal in `sendWaiting` calls this through the subscription, so during a run no timer
    // is set.
    if (!isSending && waiting().length > 0) timer = setTimeout(() => void sendAll(), againMs);
  };
  async function sendAll(): Promise<void> {
    if (isSending) return;
    isSending = true;
    // Each ticket takes a turn of its own, so a ticket being filed can come in between two of
    // them.
    for (const item of waiting()) await inTurn(() => sendWaiting(item));
    isSending = false;
    // Works only after `isSending` is false again, as `tryLater` sets no timer before that.
    tryLater();
  }

  const stops = [onWindowEvent("quendrel-flush-offline-queue", () => void sendAll()), offlineQueue.subscribe(tryLater), currentSettings.subscribe(tryLater)];
  void sendAll();
  return () => {
    clearTimeout(timer);
    for (const stop of stops) stop();
  };
}

async function sendWaiting({ id, payload }: OfflineItem): Promise<void> {
  // The list was made before this turn came. Meanwhile another window may have sent the entry, or
  // `sendOrKeep` replaced it under a new id.
  if (!offlineQueue.getState().some((item) => item.id === id)) return;
  const { data: ticket } = newTicketSchema.safeParse(payload);
  // An unreadable payload is never sent: `answer` stays undefined, and the entry is removed
  // without a word in `sentLater`.
  const answer = ticket && (await send(ticket));
  if (answer && mayGoLater(answer)) return;
  offlineQueue.update((items) => items.filter((item) => item.id !== id));
  if (answer) sentLater.update(() => ({ written: { subject: ticket.subject, description: ticket.description }, ...filingOf(answer) }));
}

/** The owner may send in one window what another one is just sending. */
async function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  // The lock holds for all windows of the same origin until the promise settles. Work that calls
  // `inTurn` itself would wait for its own end.
  return navigator.locks ? navigator.locks.request("daravor_support_tickets", work) : work();
}

/** What the service refuses, it would refuse for ever. */
function mayGoLater(answer: GatewayAnswer): boolean {
  // No status, 429 and 503 may go later; 400 is final.
  return !answer.ok && (answer.status === undefined || answer.status === 429 || answer.status >= 500);
}

async function send(ticket: SupportTicket): Promise<GatewayAnswer> {
  const { name, email, subject, description, category } = ticket;
  const answer = await askGateway("/v1/support/tickets", { email, body: ticket });
  // Waits for a final answer to the ticket, since each further attempt would post the feature
  // again.
  if (category === "feature_request" && !mayGoLater(answer)) {
    void askGateway("/v1/features", { email, body: { author_name: name, author_email: email, category, title: subject, description } });
  }
  return answer;
}

function senderName(email: string, instead: string): string {
  // Empty texts fall through as well: with neither an owner's name nor anything before the "@",
  // `instead` is used.
  return loadSettings().ownerName || email.split("@")[0] || instead;
}
