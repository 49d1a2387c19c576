/**
 * Keeps support tickets and feature wishes in memory and answers the calls about them. A ticket
 * starts with its description as the first message, later replies are added to it by its id, and
 * the list gives an owner those with his `email`.
 */
interface Ticket {
  id: string;
  ticket_number: string;
  email: string;
  subject: string;
  status: string;
  messages: { senderName: string; message: string }[];
}

/** The maker's answers to owners. */
export class SupportDesk {
  readonly tickets: Ticket[] = [];
  readonly wishes: unknown[] = [];

  /** Null for what isn't its business. */
  answer(call: string, query: URLSearchParams, body: unknown): object | null {
    if (call === "GET /v1/support/tickets") return { tickets: this.tickets.filter(({ email }) => email === query.get("email")) };
    // `push` returns the new length, which is at least 1, so this stores the wish and answers true
    // in one go.
    if (call === "POST /v1/features") return { ok: this.wishes.push(body) > 0 };
    if (call === "POST /v1/support/tickets") {
      const { email, subject, name, description } = body as { email: string; subject: string; name: string; description: string };
      // Numbers follow the length of the list, so the first ticket is "t1" and "VB-1". Taking
      // tickets out would make numbers repeat.
      const number = this.tickets.length + 1;
      const ticket = { id: `t${number}`, ticket_number: `VB-${number}`, email, subject, status: "open", messages: [{ senderName: name, message: description }] };
      // New tickets go to the front, so lists come newest first.
      this.tickets.unshift(ticket);
      return { ticket };
    }
    if (call !== "POST /v1/support/tickets/customer-reply") return null;
    const { ticketId, senderName, message } = body as { ticketId: string; senderName: string; message: string };
    // A reply to an unknown ticket is dropped, and the answer is still `ok`.
    this.tickets.find(({ id }) => id === ticketId)?.messages.push({ senderName, message });
    return { ok: true };
  }
}
