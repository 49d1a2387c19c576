import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { canSeePictures, pictureReaderFor } from "./pictures-in-words.ts";
import { needsVisionScreenshot } from "./rules/vision-need.ts";
import type { StepModel } from "./step-model.ts";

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
  const canSee = canSeePictures(chosen);
  if (!last || last.role !== "user" || (!canSee && !pictureReaderFor(chosen))) return messages;
  const { currentUrl } = dockedBrowserAgent.getState();
  // To have it described takes its time.
  const isWanted = (canSee || stallsInARow >= stallsBeforeDescription) && last.content.includes(pageReading) && needsVisionScreenshot({
    usingCloudTeacher: isTeacher,
    strictLocalOnlyMode: strictLocalOnlyMode ?? false,
    liveStepUrl: currentUrl,
    isChromeErrorPage: currentUrl.startsWith("chrome-error:"),
    stepHiveHitIsHit: hasKnownWorkflow,
    consecutiveNoProgressSteps: stallsInARow,
    activeProvider: chosen.provider,
  });
  const waiting = dockedBrowserAgent.takePendingPicture();
  if (!waiting && isWanted) await dockedBrowserAgent.captureSetOfMarkScreenshotForVision();
  const dataUrl = waiting ?? dockedBrowserAgent.takePendingPicture();
  return dataUrl ? [...messages.slice(0, -1), { ...last, attachments: [...(last.attachments ?? []), asAttachment(dataUrl)] }] : messages;
}

export function asAttachment(dataUrl: string): ChatAttachment {
  const mimeType = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? "image/png";
  return { id: "screen", name: "the page now, with the numbers of its elements", mimeType, kind: "image", sizeBytes: dataUrl.length, dataUrl };
}
