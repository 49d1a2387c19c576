/**
 * Stands in for a telephone service: a test rings with `ring`, and the program under test fetches
 * the calls and messages from the inbox through `answer`. Settings and opt-outs that the program
 * sends are kept by company for the test to read.
 */
interface Caller {
  type: "call" | "sms";
  from: string;
  text: string;
  urgent?: boolean;
}

/** The receptionist in the cloud, with a line on which the test world calls. */
export class TelephoneLine {
  /** By company. */
  readonly receptionists = new Map<string, Record<string, unknown>>();
  readonly optOuts: { companyId: string; phoneE164: string }[] = [];
  readonly #events: (Caller & { id: string; at: number; companyId: string })[] = [];

  ring(companyId: string, caller: Caller): void {
    this.#events.push({ ...caller, id: `event_${this.#events.length + 1}`, at: Date.now(), companyId });
  }

  /** Null for what isn't about telephones. */
  answer(call: string, query: URLSearchParams, body: unknown): object | null {
    // A GET has no body, so `companyId` becomes the text "undefined" there; the inbox takes the
    // company from the query instead.
    const told = (body ?? {}) as Record<string, unknown>;
    const companyId = String(told["companyId"]);
    switch (call) {
      case "POST /v1/telephony/config":
        // A later configuration replaces the company's earlier one whole.
        this.receptionists.set(companyId, told);
        return { ok: true };
      case "POST /v1/telephony/provision":
        // The number follows from the area code: "212" gives "+12125550199".
        return { ok: true, didE164: `+1${String(told["areaCode"])}5550199` };
      case "POST /v1/telephony/compliance-waiver":
        return { waiverAuditId: "waiver_1", createdAtUtc: new Date().toISOString() };
      case "POST /v1/telephony/sms-optout":
        this.optOuts.push({ companyId, phoneE164: String(told["phoneE164"]) });
        return { ok: true };
      case "GET /v1/telephony/inbox":
        // The start counts as well: an event at 5000 is sent for `sinceMs=5000`, so a caller that
        // asks again with the time of its last event gets that one twice. Without `sinceMs` the
        // limit is 0, and all of the company's events come.
        return { events: this.#events.filter((event) => event.companyId === query.get("companyId") && event.at >= Number(query.get("sinceMs"))) };
      default:
        return null;
    }
  }
}
