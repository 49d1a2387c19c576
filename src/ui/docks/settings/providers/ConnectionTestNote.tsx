/*
 * Shows a spinner while a connection test runs, then a dot with the message or, after a failure,
 * with the explained error.
 */
import { explainReplyError } from "../../../chat/message/explain-reply-error.ts";
import { Spinner } from "../../../kit/signs/Spinner.tsx";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";
import type { ConnectionTestState } from "./use-test-run.ts";

/** What came of the test, and what to do where it failed. */
export function ConnectionTestNote({ state: { loading, success, message = "" } }: { state: ConnectionTestState }) {
  // Compared with false on purpose: `success` is undefined as long as there is no result, and that
  // is no failure.
  const failure = success === false ? explainReplyError(message) : null;
  // A result left from an earlier test is held back while `loading` is set, so spinner and dot
  // don't stand side by side. Before the first test the element is empty and hides itself.
  return (
    <output className="flex gap-2 empty:hidden">
      {loading && (
        <>
          <Spinner label="" />
          <span className="text-soft">Asking the model…</span>
        </>
      )}
      {success !== undefined && !loading && (
        <>
          <span className="flex h-5 items-center">
            <StatusDot tone={success ? "done" : "failed"} />
          </span>
          <span className="min-w-0 flex-1 wrap-anywhere">
            {failure?.sentence ?? message}
            {failure?.detail && <span className="block text-soft">{failure.detail}</span>}
          </span>
        </>
      )}
    </output>
  );
}
