import { z } from "zod";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { moveToList } from "#platform/storage/move-to-list.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { gatewayGuest, gatewayUser } from "#settings/ask-gateway.ts";

const text = z.string().catch("");

const receptionistSchema = z.object({
  didE164: text, companyName: text, botName: text, ownerPhoneE164: text, forwardedFromDidE164: text,
  /** Whose desk it is, as the telephone service knows him; "" until it has been told of the desk. */
  gatewayUser: text,
});
/** Who answers a company's telephone, and under which number. */
export type Receptionist = z.infer<typeof receptionistSchema>;

export const noReceptionist: Receptionist = { didE164: "", companyName: "", botName: "", ownerPhoneE164: "", forwardedFromDidE164: "", gatewayUser: "" };

/** By company. */
export const receptionists = storedRecord<Readonly<Record<string, Receptionist>>>({
  key: "daravor_receptionists_v1", schema: entriesByName(receptionistSchema), initial: {},
});

export function changeReceptionist(companyId: string, change: Partial<Receptionist>): void {
  receptionists.update((all) => ({ ...all, [companyId]: { ...noReceptionist, ...all[companyId], ...change } }));
}

/** An owner who gives his e-mail later is still known by the name from before: under another one, nobody would hear his callers any more. */
export function deskUserOf(companyId: string): string {
  return receptionists.getState()[companyId]?.gatewayUser || gatewayUser();
}

/** An earlier version has noted no name: the desk may be older than the owner's e-mail. */
export function possibleDeskUsers(companyId: string): string[] {
  const desk = receptionists.getState()[companyId];
  return desk?.didE164 && !desk.gatewayUser ? [...new Set([gatewayUser(), gatewayGuest()])] : [deskUserOf(companyId)];
}

const heardEventSchema = z.object({
  id: z.string(), companyId: z.string(), kind: z.enum(["call", "text"]).catch("call"), from: text, text, at: z.number(), isUrgent: z.boolean().catch(false),
  /** The owner has read that it was urgent. */
  isSeen: z.boolean().catch(false),
});
/** What somebody has said to the receptionist, or written. */
export type HeardEvent = z.infer<typeof heardEventSchema>;

const idOf = ({ companyId, id }: HeardEvent) => `${companyId}_${id}`;

/** Newest first. */
export const heardEvents = storedList<HeardEvent>({ key: "daravor_callers_v1", schema: heardEventSchema, idOf, compare: (one, other) => other.at - one.at });

const ofThisBrowser = storedRecord<readonly HeardEvent[]>({ key: "daravor_receptionist_inbox_v1", schema: entriesOf(heardEventSchema), initial: [] });

export function shareHeardEvents(): void {
  moveToList(ofThisBrowser, heardEvents, idOf);
}

export function noteCallerSeen(eventId: string): void {
  heardEvents.update((events) => events.map((event) => (event.id === eventId ? { ...event, isSeen: true } : event)));
}
