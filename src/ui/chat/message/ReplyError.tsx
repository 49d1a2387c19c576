/*
 * Shows why a reply failed and offers the ways out of it. explainReplyError turns the stored error
 * into a sentence, perhaps with the exact words below, and decides whether choosing a model helps.
 * useReplyRetry follows the chat and supplies the second button for as long as the failed reply is
 * its last message.
 */
import { TriangleAlert } from "lucide-react";
import { useContext } from "react";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { ModelChoiceContext } from "../start/model-choice-context.ts";
import { explainReplyError } from "./explain-reply-error.ts";
import { useReplyRetry } from "./retry-reply.ts";

export function ReplyError({ message }: { message: ChatMessage }) {
  const chooseModel = useContext(ModelChoiceContext);
  const retry = useReplyRetry(message);
  // A missing or empty error is passed on as true, which yields the general sentence without any
  // detail.
  const { sentence, detail, isAboutModel } = explainReplyError(message.error || true);
  return (
    <div
      role="alert"
      data-tone="failed"
      className="flex w-fit max-w-full flex-wrap items-start justify-end gap-x-2.5 gap-y-1.5 rounded-control border border-tone/25 bg-tone/8 py-2 pr-2 pl-3"
    >
      <TriangleAlert aria-hidden className="mt-0.5 text-tone" />
      <div className="min-w-0 flex-1 basis-64 py-px wrap-anywhere">
        <p>{sentence}</p>
        {detail && <p className="text-soft">{detail}</p>}
      </div>
      <div className="flex gap-1.5">
        {isAboutModel && (
          <Button size="small" onClick={chooseModel}>
            Choose model
          </Button>
        )}
        {retry && (
          <Button size="small" onClick={retry.start}>
            {retry.label}
          </Button>
        )}
      </div>
    </div>
  );
}
