// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { offlineQueue } from "#platform/offline-queue.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { fileTicket, newTicket, sentLater } from "./support-tickets.ts";

// Vitest lifts this above the imports, so the ticket code gets the mocked gateway from the start.
vi.mock("#settings/ask-gateway.ts", () => ({ askGateway: vi.fn(), isGatewayOpen: () => false }));

it("isn't filed again that another window is just sending", async () => {
  const ticket = newTicket({ email: "ana@tea.test", category: "bug", priority: "normal", subject: "Help", description: "No mouse" });
  vi.mocked(askGateway).mockResolvedValue({ ok: false, error: "offline" });
  // Fails offline, which puts the ticket into the queue that the other window will work through.
  await fileTicket(ticket);
  const written = { subject: ticket.subject, description: ticket.description };
  // Stands in for the lock. Before it lets the callback run, it does what another window would
  // have finished meanwhile: it empties the queue and notes the ticket as sent. The callback must
  // therefore look again once it has the lock.
  const whenSent = async (_name: string, send: () => Promise<unknown>) => {
    offlineQueue.update(() => []);
    sentLater.update(() => ({ written, status: "Submitted T-8" }));
    return send();
  };
  vi.stubGlobal("navigator", { locks: { request: whenSent } });
  // Forgets the offline attempt, so that only the second filing is checked.
  vi.mocked(askGateway).mockClear();
  expect(await fileTicket(ticket)).toMatchObject({ status: "Submitted T-8" });
  expect(askGateway).not.toHaveBeenCalled();
  vi.unstubAllGlobals();
});

it("keeps a ticket for later once, and no longer when it was sent again", async () => {
  const write = (description: string) => fileTicket(newTicket({ email: "ana@tea.test", category: "bug", priority: "normal", subject: "Help", description }));
  const waiting = () => offlineQueue.getState().map(({ payload }) => (payload as { description: string }).description);
  vi.mocked(askGateway).mockResolvedValue({ ok: false, error: "offline" });
  // The same words written twice are kept once, so three attempts leave two tickets.
  for (const text of ["No sound", "No sound", "No picture"]) expect((await write(text)).status).toContain("Saved ticket locally");
  expect(waiting()).toEqual(["No sound", "No picture"]);
  vi.mocked(askGateway).mockResolvedValue({ ok: true, status: 200, body: { ticket: { id: 7, ticket_number: "T-7" } } });
  // The ticket's numeric id arrives as text. Sending it also takes its waiting copy out of the
  // queue.
  expect(await write("No sound")).toMatchObject({ status: expect.stringContaining("Submitted T-7"), ticket: { id: "7" } });
  expect(waiting()).toEqual(["No picture"]);
  // The gateway has answered here, so the owner hears of a refusal and not of a ticket saved for
  // later.
  vi.mocked(askGateway).mockResolvedValue({ ok: false, status: 400, body: {}, error: "400" });
  expect((await write("No light")).status).toContain("didn't take the ticket");
});
