/*
 * Shows the audit log of one company and checks whether its chain of entries still holds. The
 * project on screen decides the company, and CompanyAudit asks the shell bridge for both the check
 * and the entries. The check's result and the entries are two separate states, each null until the
 * owner asks for it. Showing the entries also starts a check, and a check reads the entries again
 * while they are open, so the two are refreshed together.
 */
import { useState } from "react";
import type { ChainedAuditEvent } from "#common/operations/recovery-operations.ts";
import { companyIdentityOf, type CompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { shortMoment } from "../../../kit/dates.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { describeEvent } from "./describe-event.ts";

/**
 * The limit for one read of the list. The check reports its own total, so the status can speak of
 * 200 entries above a list of 60.
 */
const mostEvents = 60;

interface AuditChainStatus {
  valid: boolean;
  totalEntries: number;
  headHash: string;
  reason: string;
}

/** What the agent has done that the owner may have to prove, and whether anybody has changed that since. */
export function AuditSection() {
  const company = useServiceState(shownProject, companyIdentityOf);
  // What was read for one company says nothing about the next.
  return <CompanyAudit key={company.companyEntityId} {...company} />;
}

/**
 * The id that stands for work without a project. It is compared below to choose the title and
 * hint.
 */
const withoutProject = companyIdentityOf(null).companyEntityId;

function CompanyAudit({ companyEntityId, companyDisplayName }: CompanyWorkspaceIdentity) {
  const [status, setStatus] = useState<AuditChainStatus | null>(null);
  const [events, setEvents] = useState<readonly ChainedAuditEvent[] | null>(null);
  const { verifyAuditChain, readAuditEvents } = getShellBridge() ?? {};
  // Both functions are needed, or the section isn't drawn. The hooks stand above this return
  // because React needs the same hooks in each render.
  if (!verifyAuditChain || !readAuditEvents) return null;

  async function verifyAuditChainNow() {
    // A call that fails becomes an answer with valid false, so the owner sees its reason in the
    // status line.
    const answer = await verifyAuditChain?.(companyEntityId).catch((error: unknown) => ({ valid: false, totalEntries: 0, headHash: "", reason: reasonOf(error, "Verification IPC error") }));
    if (answer) setStatus({ valid: answer.valid, totalEntries: answer.totalEntries || 0, headHash: answer.headHash || "", reason: answer.reason ?? "" });
    // When toggleAuditEvents starts the check, events is still null here, so the list isn't read
    // twice.
    if (events) await readEvents();
  }

  async function readEvents() {
    const answer = await readAuditEvents?.({ companyEntityId, limit: mostEvents }).catch(() => null);
    // A failed read gives null and leaves the list as it was. toReversed makes a new array with
    // the order turned round.
    if (answer) setEvents(answer.entries.toReversed());
  }

  async function toggleAuditEvents() {
    // Hiding drops the entries, so the next showing reads them afresh. The status line stays.
    if (events) return setEvents(null);
    await Promise.all([readEvents(), verifyAuditChainNow()]);
  }

  const about = companyEntityId === withoutProject
    ? { title: "Audit log", hint: "Your approvals, devices, used keys and changes at services. Nobody can change an entry unseen." }
    : {
      title: `Audit log of ${companyDisplayName}`,
      hint: "Your approvals, used keys and changes at services. Nobody can change an entry unseen. Your devices are in the log that you see here from a chat without a project.",
    };
  return (
    <SettingsSection {...about}>
      <div className="flex flex-wrap gap-2">
        <Button onClick={verifyAuditChainNow}>Check it</Button>
        <Button onClick={toggleAuditEvents}>{events ? "Hide the entries" : "Show the entries"}</Button>
      </div>
      {status && (
        <StatusLine tone={status.valid ? "done" : "failed"} figures={status.headHash.slice(0, 12)}>
          {status.valid ? `All ${status.totalEntries} entries are as they were written.` : status.reason || "The log was changed."}
        </StatusLine>
      )}
      {events && (
        <ol aria-label="Audit log" className="flex flex-col gap-1">
          {events.length === 0 && <li className="text-soft">Nothing has happened yet.</li>}
          {events.map((event) => (
            <li key={event.hash} className="flex gap-2">
              <time className="w-24 shrink-0 text-soft">{shortMoment(event.at)}</time>
              <span className="min-w-0 wrap-anywhere">{describeEvent(event)}</span>
            </li>
          ))}
        </ol>
      )}
    </SettingsSection>
  );
}
