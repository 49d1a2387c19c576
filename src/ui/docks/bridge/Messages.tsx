/*
 * Lists the bridge messages that belong to the shown project, a page at a time, each with a label
 * for how its matter stands. That label depends on the newer messages as well, so it is worked out
 * in the list and handed down to each row. The same labels decide whether tests are still waiting,
 * and with that whether the buttons to start or drop them appear.
 */
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { hasFailedTests } from "#projects/hub/autopilot/milestone-clock.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { shortMoment } from "../../kit/dates.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Pill } from "../../kit/signs/Pill.tsx";
import { ReviewerText } from "../../plans/text/ReviewerText.tsx";
import { endWaitingTests, testDeliveryAgain } from "./bridge-actions.ts";
import { kindOfMessage, previewOf, senderOfMessage, stateOfMessage } from "./bridge-words.ts";

/**
 * Both the first portion and the step: with 35 messages, 20 are shown, one click raises the count
 * to 40, and the button goes.
 */
const pageSize = 20;

/** What studio and programs have told each other about this project, newest first. */
export function Messages({ project }: { project: ProjectRecord | null | undefined }) {
  const projectPath = project?.path ?? "";
  const isGivenUp = project ? hasFailedTests(project.workspaceState) : false;
  const all = useBrowserAgent(({ bridgeMessages }) => bridgeMessages);
  const [count, setCount] = useState(pageSize);
  // Messages without a project path are shown under every project, and with no project open
  // nothing is filtered out. Paths are compared as folders, not as plain strings.
  const messages = all.filter((message) => !message.projectPath || !projectPath || isSameFolder(message.projectPath, projectPath));
  const isTesting = useBrowserAgent(() => dockedBrowserAgent.activeDirectorQaSession !== null);
  // Starting a test needs an idle chat, but dropping the waiting tests doesn't, so that button can
  // stand alone while a chat is busy.
  const isIdle = useServiceState(chatStore, ({ busySessionId }) => busySessionId === null);
  // With the newest first, the slice before a message holds what came after it: the one at index 2
  // is judged with 0 and 1 in view. All messages are judged, not just the visible page, so a
  // waiting test further down still brings up the buttons. The indexes stay in step with the
  // rendered list because that is cut from the front.
  const states = messages.map((message, index) => stateOfMessage(message, messages.slice(0, index), isGivenUp));
  const hasWaitingTests = states.some((state) => state?.tone === "waiting");
  return (
    <section aria-label="Tasks and answers">
      <div className="flex items-end gap-2 pt-2">
        <h3 className="caps flex-1">Tasks and answers</h3>
        {hasWaitingTests && !isTesting && isIdle && <Button kind="quiet" size="small" onClick={() => void testDeliveryAgain()}>Test now</Button>}
        {hasWaitingTests && !isTesting && <Button kind="quiet" size="small" onClick={() => endWaitingTests(projectPath)}>Test nothing more</Button>}
      </div>
      {messages.length === 0 && <p className="py-1 text-soft">What your coding program is told and answers will stand here.</p>}
      <ul className="flex flex-col">
        {messages.slice(0, count).map((message, index) => <Message key={message.id} message={message} state={states[index] ?? null} />)}
      </ul>
      {messages.length > count && <Button size="small" onClick={() => setCount(count + pageSize)}>Show earlier</Button>}
    </section>
  );
}

function Message({ message, state }: { message: BridgeMessage; state: ReturnType<typeof stateOfMessage> }) {
  const { title, content, url, timestamp } = message;
  // Follows the browser's own open state of the details element. The full text is rendered only
  // while it is open, which spares a long list from laying out the Markdown of each message.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <li className="skip-out-of-view border-b border-line last:border-0">
      <details onToggle={(event) => setIsOpen(event.currentTarget.open)} className="group/message -mx-2 rounded-control px-2 py-2 hover:bg-raised open:bg-raised">
        <summary className="cursor-pointer list-none -outline-offset-2 [&::-webkit-details-marker]:hidden">
          <span className="flex items-center gap-2 text-label text-soft">
            <span className="min-w-0 flex-1 truncate">{`${senderOfMessage(message)} · ${kindOfMessage(message)}`}</span>
            <time dateTime={new Date(timestamp).toISOString()} className="tabular-nums">{shortMoment(timestamp)}</time>
          </span>
          <span className="flex items-start gap-2">
            <span className="line-clamp-2 min-w-0 flex-1 font-medium wrap-anywhere group-open/message:line-clamp-none">{title}</span>
            {state && <Pill tone={state.tone}>{state.label}</Pill>}
          </span>
          <span className="line-clamp-2 text-soft wrap-anywhere group-open/message:hidden">{previewOf(message)}</span>
        </summary>
        {isOpen && <ReviewerText markdown={content} />}
        {url && <p className="truncate pt-1 text-label text-soft" title={url}>{url}</p>}
      </details>
    </li>
  );
}
