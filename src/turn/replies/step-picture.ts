import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { canSeePictures, pictureReaderFor } from "./pictures-in-words.ts";
import type { StepModel } from "./step-model.ts";
import { needsVisionScreenshot } from "./vision-need.ts";

const pageReading = "--- INTERACTIVE ELEMENTS ON SCREEN";

const stallsBeforeDescription = 2;

interface StepFacts extends Pick<StepModel, "chosen"> {
  isTeacher: boolean;
  hasKnownWorkflow: boolean;
  stallsInARow: number;
}

/** Shows the model what the last step left on screen, where words alone don't do. The picture goes with this one request. */
export async function withPicture(
  messages: ChatMessage[],
  { strictLocalOnlyMode }: AppSettings,
  { chosen, isTeacher, hasKnownWorkflow, stallsInARow }: StepFacts,
): Promise<ChatMessage[]> {
  const last = messages.at(-1);
  if (!last || last.role !== "user") return messages;
  // One that a step has taken goes along in any case: a model that takes no pictures is told so, and doesn't make up what it shows.
  const waiting = dockedBrowserAgent.takePendingPicture();
  if (waiting) return withAttachment(messages, last, asAttachment(waiting));
  const { currentUrl } = dockedBrowserAgent.getState();
  // To have it described takes its time.
  const isSeen = canSeePictures(chosen) || (stallsInARow >= stallsBeforeDescription && pictureReaderFor(chosen) !== "");
  const isWanted = isSeen && last.content.includes(pageReading) && needsVisionScreenshot({
    usingCloudTeacher: isTeacher,
    strictLocalOnlyMode: strictLocalOnlyMode ?? false,
    liveStepUrl: currentUrl,
    isChromeErrorPage: currentUrl.startsWith("chrome-error:"),
    stepHiveHitIsHit: hasKnownWorkflow,
    consecutiveNoProgressSteps: stallsInARow,
    activeProvider: chosen.provider,
  });
  if (isWanted) await dockedBrowserAgent.captureSetOfMarkScreenshotForVision();
  const taken = dockedBrowserAgent.takePendingPicture();
  return taken ? withAttachment(messages, last, asAttachment(taken)) : messages;
}

function withAttachment(messages: readonly ChatMessage[], last: ChatMessage, attachment: ChatAttachment): ChatMessage[] {
  return [...messages.slice(0, -1), { ...last, attachments: [...(last.attachments ?? []), attachment] }];
}

export function asAttachment(dataUrl: string): ChatAttachment {
  const mimeType = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? "image/png";
  const isOfCamera = dataUrl === dockedBrowserAgent.lastWebcamSnapshotUrl;
  const name = isOfCamera ? "what the owner's webcam shows" : "the page now, with the numbers of its elements";
  return { id: "screen", name, mimeType, kind: "image", sizeBytes: dataUrl.length, dataUrl };
}
