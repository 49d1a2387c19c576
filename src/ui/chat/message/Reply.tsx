/*
 * Draws one reply as an article, from the sender's name through reasoning, text, errors and cards
 * down to the footer. The text and background lines come out of prepareMessageContent, the
 * finished steps out of executedActions, and both feed the folded lists. isStreaming divides the
 * parts: the progress bar and the step line belong to a reply in the making, while changes, files
 * and footer wait for its end. A paired phone gets its files and apps through other components
 * than the computer does.
 */
import { CircleStop } from "lucide-react";
import { Suspense } from "react";
import { fileName } from "#common/text/file-name.ts";
import { countSteps, stepInWords } from "#common/tools/step-in-words.ts";
import { prepareMessageContent } from "#conversation/reply/message-content.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { renderCouncilResults } from "#plans/council/papers/council-archive.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { laterScreen } from "../../kit/later-screen.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { hasChangedPage } from "../../phone/changed-page.ts";
import { MessageCards } from "../../plans/cards/MessageCards.tsx";
import { asFileAddress } from "../markdown/local-file-link.ts";
import { MediaPlayer } from "../media/MediaPlayer.tsx";
import { MessageBody } from "../media/MessageBody.tsx";
import { FoldedLines } from "./Fold.tsx";
import { describeUsage, formatUsage } from "./format-usage.ts";
import { LinksOfReply } from "./LinksOfReply.tsx";
import { MessageFooter } from "./MessageFooter.tsx";
import { Reasoning } from "./Reasoning.tsx";
import { StepLine } from "./StepLine.tsx";

/**
 * This and the next two load their code apart from the reply, and are rendered below without a
 * Suspense of their own.
 */
const ChangesButton = laterScreen(() => import("./ChangesButton.tsx").then((module) => module.ChangesButton));
const HonestTaskProgressBar = laterScreen(() => import("../cards/HonestTaskProgressBar.tsx").then((module) => module.HonestTaskProgressBar));
const ReplyError = laterScreen(() => import("./ReplyError.tsx").then((module) => module.ReplyError));
/**
 * The four lazyPart components each stand inside a Suspense below. It has no fallback, so their
 * place stays empty while the code loads, and the rest of the reply remains on screen.
 */
const OpenedApp = lazyPart(() => import("../../phone/OpenedApp.tsx").then((module) => module.OpenedApp));
const RoutedChat = lazyPart(() => import("./RoutedChat.tsx").then((module) => module.RoutedChat));
const SavedFiles = lazyPart(() => import("../../phone/SavedFiles.tsx").then((module) => module.SavedFiles));
const XRayScopeApprovalCard = lazyPart(() => import("../cards/XRayScopeApprovalCard.tsx").then((module) => module.XRayScopeApprovalCard));

/** Earlier replies end with a note of the studio's about the way that was learned. */
const learnedWay = / \((?:Published compacted|Saved local-only) [^\n]+\)$/;

/**
 * The reasoning stands open only in a finished reply that has neither visible text nor steps,
 * since nothing else would then tell what happened. On the computer, a saved file gets a player
 * only if the text doesn't link to it already, which is seen by `](` followed by its path.
 */
export function Reply({ message, settings }: { message: ChatMessage; settings: AppSettings }) {
  // The two lists fall back to empty ones, so that length, at and findLast below work for a
  // message that never acted or reasoned.
  const { content, senderLabel, executedActions = [], reasoningTimeline = [], liveProgress, error, timestamp, model, tokenUsage, xrayScopeProposal } = message;
  // A missing flag becomes false here, so aria-busy and the child components get a real boolean.
  const isStreaming = message.isStreaming === true;
  // The note is cut only where it ends the whole text: "Done. (Saved local-only x)" becomes
  // "Done.". The raw content stays in use for finding links to saved files.
  const { visibleContent, backgroundSteps, pillSummaryLabel } = prepareMessageContent(content.replace(learnedWay, ""), message.backgroundSteps);
  // Between two steps, what was said last stays: a text that comes and goes makes the chat jump.
  const shown = visibleContent || (isStreaming && reasoningTimeline.findLast(({ focus, isDone }) => isDone && focus)?.focus);
  // A running step may stand in executedActions already. With the status `Step 2: click "Pay"` and
  // `click "Pay"` as the last action, that action is still at work. The colon and space before it
  // keep a mere ending of another step's words from matching.
  const isLastAtWork = isStreaming && message.liveStepStatus?.endsWith(`: ${executedActions.at(-1)}`) === true;
  // The running step is left out of the folded list, because StepLine shows it. With two actions
  // of which the second runs, one is done, and StepLine gets 1 + 1 = 2 as its number.
  const doneSteps = isLastAtWork ? executedActions.slice(0, -1) : executedActions;

  // The order here is the order on screen. StepLine and MessageFooter take turns at the bottom, as
  // one needs isStreaming and the other its opposite.
  return (
    <article data-message={message.id} aria-busy={isStreaming} className="group/message flex min-w-0 flex-col gap-2">
      {senderLabel ? <h2 className="text-label font-medium text-soft">{senderLabel}</h2> : <UnseenAuthor />}
      <Reasoning
        timeline={reasoningTimeline}
        durationMs={message.reasoningDurationMs}
        hasActed={executedActions.length > 0}
        isStreaming={isStreaming}
        isOpen={!isStreaming && !visibleContent && executedActions.length === 0}
      />
      {isStreaming && liveProgress && liveProgress.total > 0 && (
        <HonestTaskProgressBar steps={liveProgress.steps} isRunning actionLabel={liveProgress.label} startedAt={liveProgress.startedAt} />
      )}
      {shown && (
        <LinksOfReply message={message}>
          <MessageBody content={shown} settings={settings} />
        </LinksOfReply>
      )}
      {message.isStopped && (
        <p className="flex items-center gap-1.5 text-control text-soft">
          <CircleStop aria-hidden className="size-3.5" />
          Stopped
        </p>
      )}
      {message.leftUndone && <p className="text-control wrap-anywhere text-soft">{`Not done: ${message.leftUndone}. If you still want it, say so.`}</p>}
      {error && <ReplyError message={message} />}
      {message.isRoutedReceipt && (
        <Suspense>
          <RoutedChat message={message} />
        </Suspense>
      )}
      <MessageCards message={message} />
      {xrayScopeProposal && (
        <Suspense>
          <XRayScopeApprovalCard messageId={message.id} proposal={xrayScopeProposal} />
        </Suspense>
      )}
      <FoldedLines summary={pillSummaryLabel} lines={backgroundSteps} />
      <FoldedLines summary={countSteps(doneSteps)} lines={doneSteps.map((step) => stepInWords(step))} />
      {message.hasWritten && !isStreaming && (!isPairedPhone() || hasChangedPage(executedActions)) && <ChangesButton projectId={message.writtenIn} />}
      {!isPairedPhone() && !isStreaming && message.savedFiles?.map((path) => !content.includes(`](${path}`) && (
        <div key={path}>
          <MediaPlayer mediaType={/\.pdf$/i.test(path) ? "pdf" : "file"} src={asFileAddress(path)} title={fileName(path)} />
        </div>
      ))}
      {isPairedPhone() && !isStreaming && (
        <Suspense>
          {message.openedApps?.map((app) => <OpenedApp key={app.url} app={app} />)}
          {message.savedFiles && <SavedFiles names={message.savedFiles} />}
        </Suspense>
      )}
      {isStreaming && <StepLine message={message} number={doneSteps.length + 1} />}
      {!isStreaming && (
        <MessageFooter timestamp={timestamp} text={textToCopy(message, visibleContent)} isMarkdown>
          {model && <span className="truncate">{model}</span>}
          {tokenUsage && <span title={describeUsage(tokenUsage)}>{formatUsage(tokenUsage)}</span>}
        </MessageFooter>
      )}
    </article>
  );
}

/** Who answers is on screen above the chat; whoever only hears the replies learns it from each. */
function UnseenAuthor() {
  // The brand's name steps in when there is no bot or its name is null or undefined; an empty name
  // would stay.
  return <h2 className="sr-only">{useChatBot()?.name ?? BrandConfig.assistantName}</h2>;
}

/** A review says more on its card than in the reply. Its picture is no text. */
function textToCopy({ planReviewCouncil: review }: ChatMessage, visibleContent: string): string {
  // The review is added after a blank line, and only if there is visible text; without it the
  // result stays empty even when a review exists. The diagram is taken out of a copy, so the
  // message keeps it for its card.
  return visibleContent && review ? `${visibleContent}\n\n${renderCouncilResults({ ...review, mermaidDiagram: undefined })}` : visibleContent;
}
