import { prepareMessageContent } from "#conversation/reply/message-content.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { MarkdownView } from "../markdown/MarkdownView.tsx";
import { openWebLink } from "../media/web-link-opener.ts";
import { FoldedLines } from "./Fold.tsx";
import { describeUsage, formatCost } from "./format-usage.ts";
import { MessageFooter } from "./MessageFooter.tsx";
import { Reasoning } from "./Reasoning.tsx";
import { ReplyError } from "./ReplyError.tsx";
import { StepLine } from "./StepLine.tsx";

export function Reply({ message, settings }: { message: ChatMessage; settings: AppSettings }) {
  const { content, senderLabel, executedActions = [], reasoningTimeline = [], error, timestamp, model, tokenUsage } = message;
  const isStreaming = message.isStreaming === true;
  const { visibleContent, backgroundSteps, pillSummaryLabel } = prepareMessageContent(content, message.backgroundSteps);

  return (
    <article aria-busy={isStreaming} className="group/message flex min-w-0 flex-col gap-2">
      <h2 className={senderLabel ? "text-label font-medium text-soft" : "sr-only"}>
        {senderLabel ?? BrandConfig.assistantName}
      </h2>
      <Reasoning
        timeline={reasoningTimeline}
        durationMs={message.reasoningDurationMs}
        isStreaming={isStreaming}
        isOpen={!isStreaming && !visibleContent && !error}
      />
      {visibleContent && <MarkdownView content={visibleContent} settings={settings} onOpenWebUrl={openWebLink} />}
      {isStreaming && <StepLine message={message} />}
      {error && <ReplyError error={error} />}
      <FoldedLines summary={pillSummaryLabel} lines={backgroundSteps} />
      <FoldedLines summary={`${executedActions.length} steps in the browser`} lines={executedActions} />
      {!isStreaming && (
        <MessageFooter timestamp={timestamp} text={visibleContent}>
          {model && <span className="truncate">{model}</span>}
          {tokenUsage && <span title={describeUsage(tokenUsage)}>{formatCost(tokenUsage)}</span>}
        </MessageFooter>
      )}
    </article>
  );
}
