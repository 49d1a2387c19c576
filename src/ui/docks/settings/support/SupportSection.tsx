/*
 * Takes a support ticket from the owner, lists those filed under his e-mail address and lets him
 * answer them. The form and the unsent answers live in draft, a store outside the components,
 * while the address and the fetched tickets last only as long as Tickets is mounted. Tickets come
 * into the list by a read for the address, from fileTicket at once, or through sentLater. That
 * last one has two listeners: one at module level that tidies the draft even when the page is
 * closed, and one in Tickets that extends the list.
 */
import { useEffect, useState } from "react";
import { fileTicket, newTicket, readTickets, replyToTicket, sentLater, usualEmail, type StoredTicket } from "#devices/support/support-tickets.ts";
import { observable } from "#platform/state/observable.ts";
import { closedGatewayNote } from "#settings/ask-gateway.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Card } from "../../../kit/layout/Card.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * The literal values kept by "as const" give draft its type for category, so an entry added here
 * is accepted there too.
 */
const categories = [
  { value: "question", label: "Question" }, { value: "bug", label: "Something is broken" }, { value: "billing", label: "Billing" }, { value: "feature_request", label: "Wish" },
] as const;
const priorities = [{ value: "normal", label: "Normal" }, { value: "high", label: "It keeps me from working" }] as const;

/** It outlives the page: he may look something up in other settings before he sends it. */
const draft = observable({
  category: "question" as (typeof categories)[number]["value"], priority: "normal" as (typeof priorities)[number]["value"],
  subject: "", description: "",
  /** What became of the ticket that he has sent last. */
  status: "",
  /** By ticket. */
  replies: {} as Readonly<Record<string, string>>,
});
/**
 * Merges one level deep: a change to replies replaces the whole record, so it has to carry the
 * other tickets' answers along.
 */
const write = (change: Partial<ReturnType<typeof draft.getState>>) => draft.update((current) => ({ ...current, ...change }));

// Else he would take what still stands in the form for unsent.
sentLater.subscribe((sent) => {
  const { subject, description } = draft.getState();
  // Touches the form only while it still holds the text that was sent. If he has begun another
  // ticket since, subject or description differ and his new words stay.
  if (!sent || sent.written.subject !== subject.trim() || sent.written.description !== description.trim()) return;
  // Without a ticket the spread adds nothing: the status changes and the text stays in the form.
  write({ status: sent.status, ...(sent.ticket && { subject: "", description: "" }) });
});

const setStatus = (status: string) => write({ status });
const plainEmail = (email: string) => email.trim().toLowerCase();

/** Questions to the maker, and his answers. */
export function SupportSection() {
  const note = closedGatewayNote();
  return (
    <SettingsSection title="Support" hint={note ? `${note} Nobody there would read what you write.` : "Ask the maker of the studio, or tell what you wish for."}>
      {!isCloudGatewayConnected() && <p className="text-soft">Without it, services can't send you messages, and away from home your devices need a secure address: Settings, Devices.</p>}
      {!note && <Tickets />}
    </SettingsSection>
  );
}

function Tickets() {
  const [email, setEmail] = useState(usualEmail);
  const { category, priority, subject, description, status } = useServiceState(draft);
  const [tickets, setTickets] = useState<readonly StoredTicket[]>([]);

  // An empty address, or a read that brings nothing back, leaves the list as it was.
  async function loadSupportTickets(address = plainEmail(email)) {
    const found = address ? await readTickets(address) : null;
    if (found) setTickets(found);
  }
  useEffect(() => {
    void readTickets(plainEmail(usualEmail())).then((found) => found && setTickets(found));
    const stop = sentLater.subscribe((sent) => {
      const { ticket } = sent ?? {};
      if (ticket) setTickets((others) => [ticket, ...others]);
    });
    // The outcome of the last ticket is cleared on leaving, but the unsent text stays in draft.
    return () => {
      stop();
      setStatus("");
    };
  }, []);

  async function submitSupportTicket() {
    if (!subject.trim() || !description.trim()) return setStatus("Please enter both a subject and description.");
    if (!plainEmail(email)) return setStatus("Please enter your account or contact email address.");
    setStatus("");
    const { status: outcome, ticket } = await fileTicket(newTicket({ email: plainEmail(email), category, priority, subject, description }));
    setStatus(outcome);
    // No ticket came back, so the text stays in the form, where the sentLater listener above can
    // still compare it.
    if (!ticket) return;
    write({ subject: "", description: "" });
    // Builds on the list as it is now, since a read or sentLater may have changed it during the
    // wait.
    setTickets((others) => [ticket, ...others]);
  }

  return (
    <>
      <Form onSubmit={submitSupportTicket} className="flex flex-col gap-3">
        <Field label="Your e-mail">
          <TextInput type="email" value={email} onChange={setEmail} onBlur={() => void loadSupportTickets()} />
        </Field>
        <div className="flex flex-wrap gap-3">
          <Field label="What it is about">
            <Select options={categories} value={category} onChange={(next) => write({ category: next })} />
          </Field>
          <Field label="How urgent">
            <Select options={priorities} value={priority} onChange={(next) => write({ priority: next })} />
          </Field>
        </div>
        <Field label="Subject">
          <TextInput value={subject} onChange={(next) => write({ subject: next })} />
        </Field>
        <Field label="What happened, or what you wish for">
          <TextArea rows={4} value={description} onChange={(next) => write({ description: next })} />
        </Field>
        <Button kind="primary" type="submit" className="self-start">Send</Button>
      </Form>
      {status && <output>{status}</output>}
      {tickets.map((ticket) => <Ticket key={ticket.id} ticket={ticket} email={plainEmail(email)} onReplied={() => void loadSupportTickets()} />)}
    </>
  );
}

function Ticket({ ticket: { id, ticket_number: number, subject, status, messages }, email, onReplied }: { ticket: StoredTicket; email: string; onReplied: () => void }) {
  const reply = useServiceState(draft, ({ replies }) => replies[id] ?? "");
  // Takes the other answers from the store at the moment of typing and replaces just the one under
  // this id.
  const setReply = (text: string) => write({ replies: { ...draft.getState().replies, [id]: text } });

  async function sendTicketReply() {
    if (!reply.trim() || !email) return;
    const isSent = await replyToTicket(id, email, reply.trim());
    // After a failure the answer stays in the field, so he can send it again.
    if (!isSent) return;
    setReply("");
    // The answer isn't added to the messages here; it appears once the parent has read the tickets
    // again.
    onReplied();
  }

  return (
    <Card title={subject || number} aside={<Pill>{[number, status].filter(Boolean).join(" · ")}</Pill>}>
      {messages.map(({ senderName, message }, index) => (
        <p key={index} className="wrap-anywhere whitespace-pre-wrap">
          <strong>{senderName}</strong>
          {` ${message}`}
        </p>
      ))}
      <Form onSubmit={sendTicketReply} className="mt-2 flex gap-2">
        <div className="min-w-0 flex-1">
          <TextInput aria-label={`Your answer to ${number}`} value={reply} onChange={setReply} placeholder="Your answer" />
        </div>
        <Button type="submit" disabled={!reply.trim()}>Send</Button>
      </Form>
    </Card>
  );
}
