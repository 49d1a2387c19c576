import { setTimeout as sleep } from "node:timers/promises";
import { mayGetSecret } from "#common/net/public-site.ts";
import type { BlindFill, VaultEntry, VaultOperations } from "#common/operations/vault-operations.ts";
import type { FocusedField } from "../page-driver/focused-field.ts";
import type { PageHands } from "../page-driver/page-hands.ts";

type FillReply = Awaited<ReturnType<VaultOperations["vaultBlindFillField"]>>;

const longestTypedLikeAPerson = 150;
/** In a frame of another site, a click takes a moment to give its field the keys. */
const focusTries = 10;
const focusPauseMs = 80;

/** Types a stored text into a page. It looks before every key where that key goes: pages change in the middle. */
export async function fillBlindly(
  hands: Pick<PageHands, "perform" | "focusedField" | "sending">,
  entry: VaultEntry,
  text: string,
  request: BlindFill,
  /** Told when the owner lets the secret go to another server. */
  onSentTo: (server: string) => void,
): Promise<FillReply> {
  const { x, y, submitViaEnter: submit } = request;
  let field: FocusedField | null = null;
  const endTyping = request.fieldKind === "username" ? () => {} : await hands.sending.guard({
    name: entry.siteName, text,
    mayGoTo: (address) => placesFor(entry, request).some((url) => mayGetSecret(address, url)) || (entry.sentTo?.includes(serverOf(address)) ?? false),
    allow: (address) => {
      const server = serverOf(address);
      // Of a socket that was there before anybody listened, nobody knows where it leads.
      if (server) onSentTo(server);
    },
  });
  const checkField = async () => {
    let focused = await hands.focusedField();
    for (let tries = 0; !focused && !field && tries < focusTries; tries += 1) {
      await sleep(focusPauseMs);
      focused = await hands.focusedField();
    }
    const refusal = explainRefusal(focused, entry, request);
    if (refusal) throw new Error(refusal);
    if (field && focused?.id !== field.id) throw new Error("The page went on to another field in the middle of the typing.");
    field = focused;
    // What Enter sends is no key any more.
    if (lengthOf(field) >= text.length) endTyping();
  };
  const humanJitter = text.length <= longestTypedLikeAPerson;
  const typed = await hands.perform({ kind: "type", x, y, text, submit, humanJitter }, checkField).finally(endTyping);
  if (!typed.ok) return { ok: false, verified: false, error: typed.error ?? "The typing was stopped." };
  // Enter may have left the page, and was itself preceded by a look.
  if (!submit) await checkField().catch(() => {});
  return { ok: true, verified: lengthOf(field) > 0 };
}

/** A sign-in belongs to its own site alone. */
function placesFor({ url, entryType = "login" }: VaultEntry, { approvedUrl }: BlindFill): string[] {
  return entryType === "login" || !approvedUrl ? [url] : [url, approvedUrl];
}

function serverOf(address: string): string {
  return URL.parse(address)?.origin ?? "";
}

function explainRefusal(field: FocusedField | null, entry: VaultEntry, request: BlindFill): string | null {
  if (!field) return "There is no field at this place that takes text.";
  // A page around the field could take the keys for itself.
  const allowed = placesFor(entry, request);
  const stranger = field.origins.find((origin) => !allowed.some((url) => mayGetSecret(origin, url)));
  if (stranger !== undefined) {
    return `"${entry.siteName}" was saved for ${entry.url || "no address"}, and this field belongs to ${stranger}.`;
  }
  const isLogin = (entry.entryType ?? "login") === "login";
  if (isLogin && request.fieldKind === "password" && !field.isPassword) return "This is no password field: the password could be read there.";
  return null;
}

function lengthOf(field: FocusedField | null): number {
  return field?.length ?? 0;
}
